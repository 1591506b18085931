import { request } from 'node:http';

export interface Visit {
  /** Which of this computer's own addresses the browser asks. */
  readonly at?: string;
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  /** What a form of the page sends. */
  readonly form?: Readonly<Record<string, string>>;
}

interface Visited {
  readonly status: number | undefined;
  readonly location: string | undefined;
  readonly page: string;
}

/** Opens an address as a person's browser does: unlike `fetch`, without a script's marks. */
export function browse(
  address: string,
  { at = '127.0.0.1', method, headers, form }: Visit = {},
): Promise<Visited> {
  const { origin, host, port } = new URL(address);
  return new Promise((resolve, reject) => {
    const path = address.slice(origin.length) || '/';
    const visit = request(
      {
        host: at,
        port,
        method: form ? 'POST' : method,
        path,
        headers: { host, ...headers },
      },
      answer => {
        const parts: Buffer[] = [];
        answer.on('data', part => parts.push(part));
        answer.on('end', () => {
          const { statusCode: status, headers } = answer;
          resolve({ status, location: headers.location, page: Buffer.concat(parts).toString() });
        });
      },
    );
    visit.on('error', reject).end(form && new URLSearchParams(form).toString());
  });
}
