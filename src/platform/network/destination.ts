export interface Destination {
  /** A name or an address; no brackets stand around it. */
  readonly host: string;
  readonly port: number;
}

export function destinationOf({ protocol, hostname, port }: URL): Destination {
  const usual = protocol === 'https:' ? 443 : 80;
  return { host: hostname.replace(/^\[|\]$/g, ''), port: Number(port || usual) };
}

/** As it stands in a web address, where an IPv6 address needs its brackets. */
export function authorityOf({ host, port }: Destination): string {
  return `${host.includes(':') ? `[${host}]` : host}:${port}`;
}
