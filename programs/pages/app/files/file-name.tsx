import { nameInText, namePartsOf } from './name-parts.ts';

interface FileNameProps {
  readonly name: string;
  readonly id?: string;
}

/** The name of a file as its person reads it, whatever the languages in it; a long one can be pointed at. */
export function FileName({ name, id }: FileNameProps) {
  const { direction, parts } = namePartsOf(name);
  return (
    <bdi id={id} dir={direction} title={nameInText(name)}>
      {parts.map((part, at) => (at % 2 === 0 ? part : <bdi dir="ltr">{part}</bdi>))}
    </bdi>
  );
}
