/**
 * The script that stands between the bridge of each frame and the window host. It runs in a world
 * of its own, which no page can reach, so what it says of a frame (address, origin, top or not) is
 * true whatever the page does. `%CALL%` and `%SAID%` are filled in by the host.
 */
export function relayScript(secrets: BridgeSecrets): string {
  return `(${relay})(${JSON.stringify(secrets)}, %CALL%, %SAID%);`;
}

/** Three, since a page can find out the last one: opened anew, its document has lost our listeners. */
export interface BridgeSecrets {
  /** The host knows by it that a bridge asks, not the page. */
  readonly token: string;
  /** The events between the bridge and the relay of a frame are called so. */
  readonly door: string;
  /** With it a frame joins the top frame. */
  readonly joining: string;
}

interface HostTransport {
  send(text: string): void;
  onmessage: (message: { readonly data: string }) => void;
}

/** Sent as text: it may use nothing from outside its own body. */
function relay({ token, door, joining }: BridgeSecrets, call: number, said: number) {
  const isTop = window === window.top;
  const facts = () => ({ url: location.href, origin: window.origin, top: isTop });
  const toBridge = (text: string) =>
    window.dispatchEvent(new CustomEvent(`${door}<`, { detail: text }));
  const textOf = (event: Event) => String((event as CustomEvent<unknown>).detail);
  const toHost = isTop ? openTransport() : joinTop();

  window.addEventListener(`${door}>`, event => toHost(textOf(event)));
  window.addEventListener(`${door}?`, event => {
    toBridge(window.prompt(token, `${JSON.stringify(facts())}\n${textOf(event)}`) ?? '');
  });

  /** The top frame alone reaches the host; it carries the others' texts and numbers their frames. */
  function openTransport() {
    const { webChannelTransport: transport } = (
      window as unknown as { qt: { webChannelTransport: HostTransport } }
    ).qt;
    const frames = new Map<number, MessagePort>();
    let lastFrame = 0;
    const say = (frame: object, text: string) =>
      transport.send(
        JSON.stringify({
          type: 6,
          id: 0,
          object: 'bridge',
          method: call,
          args: [`${JSON.stringify(frame)}\n${text}`],
        }),
      );
    transport.onmessage = ({ data }) => {
      const message: { type: number; args?: string[] } = JSON.parse(data);
      const text = message.args?.[0];
      if (message.type !== 1 || text === undefined) return;
      const end = text.indexOf('\n');
      const frame = Number(text.slice(0, end));
      if (frame === 0) toBridge(text.slice(end + 1));
      else frames.get(frame)?.postMessage(text.slice(end + 1));
    };
    transport.send(JSON.stringify({ type: 7, object: 'bridge', signal: said }));
    transport.send(JSON.stringify({ type: 4 }));

    window.addEventListener(
      'message',
      event => {
        if (event.data?.joining !== joining) return;
        // The page must see neither the word nor the port.
        event.stopImmediatePropagation();
        const port = event.ports[0];
        if (port === undefined) return;
        lastFrame += 1;
        const frame = lastFrame;
        frames.set(frame, port);
        port.onmessage = ({ data }) => {
          if (data === null) frames.delete(frame);
          else say({ frame, url: data.url, origin: event.origin, top: false }, data.text);
        };
      },
      true,
    );
    window.addEventListener('mousedown', event => {
      if (event.button === 0 && dragsWindow(event.target))
        say({ frame: 0, ...facts() }, '{"kind":"drag"}\n[]');
    });
    return (text: string) => say({ frame: 0, ...facts() }, text);
  }

  function joinTop() {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = ({ data }) => toBridge(data);
    window.top?.postMessage({ joining }, '*', [port2]);
    window.addEventListener('pagehide', () => port1.postMessage(null));
    return (text: string) => port1.postMessage({ url: location.href, text });
  }

  /** The nearest element that says anything about it decides, as with a window's own title bar. */
  function dragsWindow(target: EventTarget | null): boolean {
    for (let at = target instanceof Element ? target : null; at !== null; at = at.parentElement) {
      const region = getComputedStyle(at).getPropertyValue('-webkit-app-region');
      if (region === 'drag' || region === 'no-drag') return region === 'drag';
    }
    return false;
  }
}
