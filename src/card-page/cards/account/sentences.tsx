/*
 * Turns the account's `sentences` into status paragraphs, and draws nothing where there are none.
 */
import type { AccountSentence } from '../../../shared/contracts/account-screens-view.ts';
import { useCard } from '../../card-context.ts';
import type { AccountProps } from './account-screen.tsx';

/** How the last step went. */
export function Sentences({ account }: AccountProps) {
  const { t, sentence, duration } = useCard();
  // For the key 'code' the sentence is looked up by `code`; any other key names the text itself.
  const say = ({ key, code = '', name = '', date = '', seconds = 0 }: AccountSentence) =>
    key === 'code' ? sentence(code) : t(key, { name, date, time: duration(seconds) });
  return (
    <>
      {account.sentences?.map((one, place) => (
        <p key={place} role="status">
          {say(one)}
        </p>
      ))}
    </>
  );
}
