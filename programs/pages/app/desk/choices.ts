import { ask } from './question.tsx';

export const ticked = (words: string, isOn: boolean) => (isOn ? `${words} ✓` : words);

interface Choices<Value> {
  readonly message: string;
  readonly choices: readonly { readonly words: string; readonly value: Value }[];
  readonly now: Value;
  readonly become: (value: Value) => unknown;
}

/** Asks which of them it is to be. The one that holds is marked, and stays where the person only looks. */
export async function choose<Value>({ message, choices, now, become }: Choices<Value>) {
  const answers = choices.map(({ words, value }, place) => [place, ticked(words, value === now)]);
  const stays = `${choices.findIndex(({ value }) => value === now)}`;
  const chosen = await ask({
    message,
    answers: Object.fromEntries(answers),
    main: stays,
    escape: stays,
    isLight: true,
  });
  const choice = choices[Number(chosen)];
  if (choice && chosen !== stays) await become(choice.value);
}
