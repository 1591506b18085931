import { inPieces, joinPieces } from './pieces.ts';

/**
 * The script that stands between a page's bridge and the window host. It runs in a world of its own,
 * which no page can reach, so what it says of the page (address, origin) is true whatever the page
 * does. `%CALL%` and `%SAID%` are filled in by the host.
 */
export function relayScript(secrets: BridgeSecrets): string {
  return `(${relay})(${JSON.stringify(secrets)}, ${inPieces}, ${joinPieces}, %CALL%, %SAID%);`;
}

interface BridgeSecrets {
  /** The host knows by it that a bridge asks, not the page. */
  readonly token: string;
  /** The events between the bridge and the relay are called so. */
  readonly door: string;
}

interface HostTransport {
  send(text: string): void;
  onmessage: (message: { readonly data: string }) => void;
}

/** Sent as text: it may use nothing from outside its own body. */
function relay(
  { token, door }: BridgeSecrets,
  cut: typeof inPieces,
  join: typeof joinPieces,
  call: number,
  said: number,
) {
  const { webChannelTransport: transport } = (
    window as unknown as { qt: { webChannelTransport: HostTransport } }
  ).qt;
  const withFacts = (text: string) => {
    const facts = { url: location.href, origin: window.origin, top: window === window.top };
    return `${JSON.stringify(facts)}\n${text}`;
  };
  const toHost = (text: string) => {
    for (const piece of cut(withFacts(text))) {
      const message = { type: 6, id: 0, object: 'bridge', method: call, args: [piece] };
      transport.send(JSON.stringify(message));
    }
  };
  const toBridge = (text: string) =>
    window.dispatchEvent(new CustomEvent(`${door}<`, { detail: text }));
  const textOf = (event: Event) => String((event as CustomEvent<unknown>).detail);

  const hear = join(toBridge);
  transport.onmessage = ({ data }) => {
    const message: { type: number; args?: string[] } = JSON.parse(data);
    const piece = message.args?.[0];
    if (message.type === 1 && piece !== undefined) hear(piece);
  };
  transport.send(JSON.stringify({ type: 7, object: 'bridge', signal: said }));
  transport.send(JSON.stringify({ type: 4 }));

  window.addEventListener(`${door}>`, event => toHost(textOf(event)));
  window.addEventListener(`${door}?`, event => {
    toBridge(window.prompt(token, withFacts(textOf(event))) ?? '');
  });
  window.addEventListener('mousedown', event => {
    if (event.button === 0 && dragsWindow(event.target)) toHost('{"kind":"drag"}\n[]');
  });

  /** The nearest element that says anything about it decides, as with a window's own title bar. */
  function dragsWindow(target: EventTarget | null): boolean {
    for (let at = target instanceof Element ? target : null; at !== null; at = at.parentElement) {
      const region = getComputedStyle(at).getPropertyValue('-webkit-app-region');
      if (region === 'drag' || region === 'no-drag') return region === 'drag';
    }
    return false;
  }
}
