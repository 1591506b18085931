/**
 * Where a button goes with the first press of a double click, the second one is not meant for what lies
 * there by then. Only for one alike: two tabs are closed by two quick presses.
 */
export function dropStrayPresses(): void {
  let pressed: HTMLButtonElement | null = null;
  const hear = (press: MouseEvent) => {
    const button = press.target instanceof Element ? press.target.closest('button') : null;
    if (press.type === 'mousedown' && press.detail < 2) pressed = button;
    if (press.detail < 2 || !pressed || pressed.isConnected) return;
    if (button && button.title !== '' && button.title === pressed.title) return;
    press.preventDefault();
    press.stopImmediatePropagation();
  };
  for (const type of ['mousedown', 'click', 'dblclick'] as const)
    addEventListener(type, hear, { capture: true });
}
