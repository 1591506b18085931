type Others = Pick<BroadcastChannel, 'postMessage' | 'onmessage'>;

/** Makes the channel of one window after the other: what one says, all others hear at once. */
export function linkedWindows(): () => Others {
  const windows: Others[] = [];
  return () => {
    const own: Others = {
      postMessage(data: unknown) {
        const event = { data } as MessageEvent;
        for (const other of windows)
          if (other !== own) other.onmessage?.call(other as BroadcastChannel, event);
      },
      onmessage: null,
    };
    windows.push(own);
    return own;
  };
}
