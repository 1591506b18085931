/** The cookie of that name in a request's header; a repeated one counts as none. */
export function cookieIn(header: string | undefined, name: string): string | null {
  const values = (header ?? '')
    .split('; ')
    .filter(cookie => cookie.startsWith(`${name}=`))
    .map(cookie => cookie.slice(name.length + 1));
  return values.length === 1 ? (values[0] ?? null) : null;
}
