/*
 * Shows one sentence per code; the codes are also the keys, so must differ.
 */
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
