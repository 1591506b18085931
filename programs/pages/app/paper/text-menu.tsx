import { Menu, type MenuEntry } from '../desk/menu.tsx';
import { filled, texts } from '../words.ts';

interface TextMenuProps {
  readonly name: string;
  readonly acts: readonly MenuEntry[];
}

/** What can be done with a text besides writing it; not there for an empty one. */
export function TextMenu({ name, acts }: TextMenuProps) {
  if (acts.length === 0) return null;
  return (
    <Menu class="text-acts" name={filled(texts.actsOf, { name })} entries={() => [acts]}>
      ⋯
    </Menu>
  );
}
