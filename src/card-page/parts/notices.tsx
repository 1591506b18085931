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
 * What came to be known of the account while the workspace was closed: once it is open, nothing
 * tells of it any more. An error that says the same says it alone.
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
