/**
 * Runs inside the engine's own viewer of PDF files, which alone knows the password that the person has typed for
 * one. Our own scripts say `WORD` for it.
 */
let password = '';

addEventListener('message', event => {
  const { data, ports } = event;
  if (data === 'ping') answerPing(ports[0]);
  if (data !== 'used' && data?.word !== WORD) return;
  // The engine's own listener would fall over it.
  event.stopImmediatePropagation();
  if (data === 'used') setTimeout(tellOfForm, LOOK_MS);
  else ports[0].postMessage({ password });
});

/**
 * Answers a ping of the page that contains this viewer, but only if the plugin that draws the PDF file responds too.
 * The plugin has a process of its own, and Chromium doesn't report that this process hangs or has crashed.
 */
async function answerPing(port) {
  // Any call that the plugin has to answer would do.
  await window.viewer?.pluginController_?.getSelectedText();
  port.postMessage('pong');
}

customElements.whenDefined('pdf-viewer').then(() => {
  const hear = ({ detail }) => {
    password = detail.password;
  };
  document
    .querySelector('pdf-viewer')
    .shadowRoot.addEventListener('password-submitted', hear, true);
  // A window that a link wants, as with Shift, would end the engine and all windows with it, and a tab never
  // come. Led like any other, the page around the file opens it.
  const { navigate } = PdfNavigator.prototype;
  PdfNavigator.prototype.navigate = function (address) {
    return navigate.call(this, address, WindowOpenDisposition.CURRENT_TAB);
  };
});

// Its strip of small pages, which the person opens by the viewer's first button, takes half of a small window.
localStorage.sidenavCollapsed ??= 1;

/** The engine fits a page into its room only as it comes. A size that the person has chosen stays. */
async function fitAnew() {
  while (!window.viewer?.documentDimensions) await new Promise(next => setTimeout(next, 100));
  const { viewport, shadowRoot } = viewer;
  let fitted = viewport.getZoom();
  const fit = () => {
    if (viewport.fittingType !== 'none' || viewport.getZoom() !== fitted) return;
    viewport.fitToNone();
    fitted = viewport.getZoom();
  };
  new ResizeObserver(fit).observe(shadowRoot.querySelector('#scroller'));
}
fitAnew();

/** In a frame of a page it cannot fill the screen, and its menu would offer that for nothing. */
async function offerNoShow() {
  let bar = null;
  while (!bar) {
    await new Promise(next => setTimeout(next, 100));
    // Its element stands there before it is a viewer.
    bar = window.viewer?.browserApi && viewer.shadowRoot.querySelector('viewer-toolbar');
  }
  if (!viewer.browserApi.getStreamInfo().embedded) return;
  const style = document.createElement('style');
  style.textContent = '#present-button { display: none }';
  bar.shadowRoot.append(style);
}
offerNoShow();

const LOOK_MS = 200;
const TOLD_MS = 10_000;
let told = null;

/** What is written into a form would go with its viewer, and Hebrew and Arabic stand there back to front. */
function tellOfForm() {
  const { hasEdits_, isFormFieldFocused_, formFieldFocus_ = 'none' } = window.viewer ?? {};
  if (told?.isConnected || !(hasEdits_ || isFormFieldFocused_ || formFieldFocus_ !== 'none'))
    return;
  told = document.createElement('p');
  Object.assign(told, { role: 'alert', dir: 'auto', textContent: NO_FORMS });
  told.style = `position: fixed; inset: 56px 0 auto; width: fit-content; max-width: 80%; margin: 16px auto;
    padding: 12px 20px; border-radius: 10px; background: #22252b; color: #fff; font: 15px/1.5 sans-serif`;
  document.body.append(told);
  setTimeout(() => told.remove(), TOLD_MS);
}
