interface ProxyLogin {
  readonly user: string;
  readonly password: string;
}

/** What a client shows its proxy, in the header `Proxy-Authorization`. */
export function shownLogin({ user, password }: ProxyLogin): string {
  return `Basic ${Buffer.from(`${user}:${password}`).toString('base64')}`;
}
