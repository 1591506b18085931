/**
 * Runs inside the engine's own viewer of PDF files, which alone knows what the person has written into a form
 * there, and the password that they typed. `WORD` is said by our own scripts alone. The site from which the file
 * came may have what was written into it, but nobody else; and no site the password.
 */
let password = '';
/** Whoever is not heard yet asks again and again. */
let saving = null;

addEventListener('message', async event => {
  const { data, origin, ports } = event;
  if (data?.type !== 'written') return;
  event.stopImmediatePropagation();
  const [port] = ports;
  const isOurs = data.word === WORD;
  if (!isOurs) port.postMessage('heard');
  const file = isOurs || isSite(origin) ? await save() : null;
  port.postMessage({ file, password: isOurs ? password : '' });
});

customElements.whenDefined('pdf-viewer').then(() => {
  const hear = ({ detail }) => {
    password = detail.password;
  };
  document
    .querySelector('pdf-viewer')
    .shadowRoot.addEventListener('password-submitted', hear, true);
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

function isSite(origin) {
  const { originalUrl } = window.viewer?.browserApi?.getStreamInfo() ?? {};
  return originalUrl !== undefined && origin !== 'null' && new URL(originalUrl).origin === origin;
}

/** Newer engines say in which kind of field the caret is. */
const isWriting = () =>
  window.viewer?.isFormFieldFocused_ || (window.viewer?.formFieldFocus_ ?? 'none') !== 'none';

function save() {
  saving ??= written()
    .catch(() => null)
    .finally(() => {
      saving = null;
    });
  return saving;
}

async function written() {
  if (!window.viewer?.hasEdits_ && !isWriting()) return null;
  // Older engines have a number for it, and end at a word.
  const edited = chrome.pdfViewerPrivate?.SaveRequestType?.EDITED ?? 2;
  // It takes the caret out of the form.
  const file = (await viewer.currentController.save(edited))?.dataToSave;
  return file ? withLettersInOrder(file).catch(() => file) : null;
}

/**
 * The engine draws Hebrew and Arabic in a form's fields from left to right, in fonts that others lack, and
 * leaves out what these lack, as Arabic digits. In a file that it gives back those pictures are drawn anew:
 * on a canvas it writes as everybody does.
 */
async function withLettersInOrder(file) {
  const text = decoded(file);
  const end = text.slice(text.lastIndexOf('\nxref'));
  const places = new Set(Array.from(end.matchAll(/(\d{10}) 00000 n/g), found => Number(found[1])));
  const objects = new Map();
  for (const { 0: head, 1: number, 2: about, index } of text.matchAll(OBJECT))
    if (places.has(index)) objects.set(number, { about, from: index + head.length });
  const parts = [file];
  let [rows, size] = ['', file.byteLength];
  for (const { about: own } of objects.values()) {
    const number = /\/AP<<[^<>]*\/N (\d+)/.exec(own)?.[1];
    const { about = '', from } = objects.get(number) ?? {};
    // So it names its own fonts for Hebrew, and for Arabic.
    if (!/_B[12] /.test(about)) continue;
    const field = own + objects.get(/\/Parent (\d+)/.exec(own)?.[1])?.about;
    if (isOf(HIDDEN, field)) continue;
    const [, ...box] = /\/BBox\[ 0 0 (\S+) ([^\]]+)/.exec(about).map(Number);
    const packed = file.slice(from, from + Number(LENGTH.exec(about)[1]));
    const drawn = decoded(await passed(packed, new DecompressionStream('deflate')));
    const anew = (_, colour, letters) => colour + pictureOf(letters, field, box);
    const content = await passed(drawn.replace(TEXT, anew), new CompressionStream('deflate'));
    const head = about.replace(LENGTH, `/Length ${content.byteLength}`).replace(FONTS, '');
    const object = [`${number} 0 obj\n<<${head}>>stream\n`, content, '\nendstream\nendobj\n'];
    rows += `${number} 1\n${String(size).padStart(10, '0')} 00000 n \n`;
    parts.push(new Blob(object));
    size += parts.at(-1).size;
  }
  if (rows === '') return file;
  const [, about, before] = /trailer\s+<<(.*)>>\s+startxref\s+(\d+)/s.exec(end);
  const trailer = `trailer\n<<${about}/Prev ${before}>>\nstartxref\n${size}\n%%EOF\n`;
  return new Blob([...parts, 'xref\n', rows, trailer]).arrayBuffer();
}

const OBJECT = /(\d+) 0 obj\s+<<(.*?)>>(?:stream\r\n|\s+endobj)/gs;
const LENGTH = /\/Length (\d+)/;
const FONTS = /\/Font<<[^>]*>>/;
const TEXT = /BT\s((?:[\d.]+ )+(?:g|rg|k)\s|)(.*)ET/s;
/** Of a field: it has many lines, a password, a box for each letter. */
const [MANY_LINES, HIDDEN, BOXES] = [2 ** 12, 2 ** 13, 2 ** 24];
const isOf = (kind, field) => (Number(/\/Ff (\d+)/.exec(field)?.[1]) & kind) !== 0;
const WORD_IN_FILE = String.raw`(\((?:\\.|[^\\)])*\)|<[^<>]*>)`;
const VALUE = new RegExp(`/V${WORD_IN_FILE}`, 's');
const DOTS_PER_POINT = 8;
const MOST_DOTS = 4000;

const decoded = (bytes, code = 'x-user-defined') => new TextDecoder(code).decode(bytes);
const passed = (content, through) =>
  new Response(new Blob([content]).stream().pipeThrough(through)).arrayBuffer();
const plain = (_, letter) => ({ n: '\n', r: '\r' })[letter] ?? letter;

/** What stands in a field; of a choice, what is seen of it. */
function wordIn(field) {
  const value = VALUE.exec(field)?.[1] ?? '()';
  const choice = /\/Opt\[\s*\[/.test(field) && field.split(`[${value}`)[1];
  const word = choice ? new RegExp(WORD_IN_FILE, 's').exec(choice)[0] : value;
  const bytes = word.startsWith('<')
    ? word.match(/[\da-f]{2}/gi).map(pair => Number.parseInt(pair, 16))
    : Array.from(word.slice(1, -1).replace(/\\(.)/gs, plain), byte => byte.charCodeAt(0) & 255);
  return decoded(Uint8Array.from(bytes), bytes[0] === 0xfe ? 'utf-16be' : 'latin1');
}

function linesOf(value, pen, room) {
  const lines = [];
  for (const paragraph of value.split(/\r\n?|\n/)) {
    lines.push('');
    for (const word of paragraph.split(/(?<= )/)) {
      const isFull = lines.at(-1) && pen.measureText(lines.at(-1) + word).width > room;
      lines.push(isFull ? word : lines.pop() + word);
    }
  }
  return lines;
}

function pictureOf(letters, field, [width, height]) {
  const scale = Math.min(DOTS_PER_POINT, MOST_DOTS / Math.max(width, height));
  const across = 8 * Math.ceil((width * scale) / 8);
  const down = Math.ceil(height * scale);
  const pen = new OffscreenCanvas(across, down).getContext('2d');
  pen.scale(scale, scale);
  const [, x = 2, y = 2] = /(\S+) (\S+) Td/.exec(letters)?.map(Number) ?? [];
  // Where it can draw nothing at all it names no size.
  const size = Number(/(\S+) Tf/.exec(letters)?.[1] ?? 12);
  pen.font = `${size}px sans-serif`;
  const value = wordIn(field);
  // Beside the arrow of a list.
  const end = width - (field.includes('/FT/Ch') ? 16 : 3);
  const lines = isOf(MANY_LINES, field) ? linesOf(value, pen, end - 3) : [value];
  lines.forEach((line, place) => {
    const isTurned = /^\P{L}*[\p{Script=Hebrew}\p{Script=Arabic}]/u.test(line);
    const base = height - y + 1.3 * size * place;
    pen.direction = isTurned ? 'rtl' : 'ltr';
    if (isOf(BOXES, field)) {
      const step = width / Number(/\/MaxLen (\d+)/.exec(field)[1]);
      const turned = line.replace(/[a-z\d.,/-]+/gi, part => [...part].reverse().join(''));
      pen.textAlign = 'center';
      [...(isTurned ? turned : line)].forEach((letter, at) => {
        const middle = (at + 0.5) * step;
        pen.fillText(letter, isTurned ? width - middle : middle, base);
      });
    } else {
      pen.fillText(line, isTurned ? end : x, base, end - 3);
    }
  });
  const { data } = pen.getImageData(0, 0, across, down);
  let dots = '';
  for (let at = 3; at < data.length; at += 32) {
    let byte = 0;
    for (let dot = at; dot < at + 32; dot += 4) byte = 2 * byte + (data[dot] > 127 ? 1 : 0);
    dots += byte.toString(16).padStart(2, '0');
  }
  const picture = `/W ${across} /H ${down}`;
  return `q ${across / scale} 0 0 ${down / scale} 0 0 cm BI ${picture} /IM true /D [1 0] /F /AHx ID ${dots}> EI Q\n`;
}
