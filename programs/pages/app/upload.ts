export interface Passing {
  /** Hears how many bytes have gone out. */
  readonly sent?: ((bytes: number) => void) | undefined;
  readonly signal?: AbortSignal | undefined;
}

/** As `fetch` puts it, which tells nobody how far it is; answers the status. */
export function upload(url: string, body: Blob, { sent, signal }: Passing): Promise<number> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open('PUT', url);
    request.upload.onprogress = ({ loaded }) => sent?.(loaded);
    request.onload = () => resolve(request.status);
    request.onerror = () => reject(new Error('The workspace could not be reached.'));
    request.onabort = () => reject(new Error('The upload was called off.'));
    signal?.addEventListener('abort', () => request.abort());
    request.send(body);
  });
}
