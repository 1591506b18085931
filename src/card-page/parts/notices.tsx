import { useCard } from '../card-context.ts';

export function Notices({ codes = [] }: { readonly codes?: readonly string[] | undefined }) {
  const { sentence } = useCard();
  return (
    <>
      {codes.map(code => (
        <p key={code}>{sentence(code)}</p>
      ))}
    </>
  );
}

/**
 * What came to be known of the account: once the workspace is open, the account's own screen alone
 * tells of it. An error that says the same says it alone.
 */
export function AccessNotices() {
  const { view, sentence } = useCard();
  const error = view.error && sentence(view.error.code);
  const told = view.notices.map(code => sentence(code)).filter(text => text !== error);
  return (
    <>
      {told.map(text => (
        <p key={text} class="warning">
          {text}
        </p>
      ))}
    </>
  );
}
