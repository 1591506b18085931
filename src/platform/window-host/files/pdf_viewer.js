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
 * leaves out what these lack, as Arabic digits. In a file that it gives back those pictures are drawn anew.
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
    const field = own + objects.get(/\/Parent (\d+)/.exec(own)?.[1])?.about;
    const number = /\/AP<<[^<>]*\/N (\d+)/.exec(own)?.[1];
    const words = wordsIn(field);
    if (!number || !RIGHT_TO_LEFT.test(words) || isOf(HIDDEN, field)) continue;
    const { about, from } = objects.get(number);
    const packed = file.slice(from, from + Number(LENGTH.exec(about)[1]));
    const drawn = decoded(await passed(packed, new DecompressionStream('deflate')));
    const [letters, colour] = LETTERS.exec(drawn) ?? [];
    // In a list that stands open each choice is drawn by itself.
    if (!letters || letters.includes('\nBT\n')) continue;
    const [, ...box] = /\/BBox\[ 0 0 (\S+) ([^\]]+)/.exec(about).map(Math.ceil);
    const picture = await pictureOf(textsOf(words, field, letters, box), box);
    const anew = drawn.replace(letters, colour + picture);
    const content = await passed(anew, new CompressionStream('deflate'));
    const head = about.replace(LENGTH, `/Length ${content.byteLength}`);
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
const RIGHT_TO_LEFT = /[\u0590-\u08ff]/;
/** Other programs, whose letters are in order, name the font before the place. */
const LETTERS = /BT\s((?:[\d.]+ )+(?:g|rg|k)\s|)\S+ \S+ Td.*ET/s;
/** Of a field: it has many lines, a password, a box for each letter. */
const [MANY_LINES, HIDDEN, BOXES] = [2 ** 12, 2 ** 13, 2 ** 24];
const isOf = (kind, field) => (Number(/\/Ff (\d+)/.exec(field)?.[1]) & kind) !== 0;
const WORDS = String.raw`(\((?:\\.|[^\\)])*\)|<[^<>]*>)`;
const VALUE = new RegExp(`/V${WORDS}`, 's');
const CHOICES = new RegExp(`\\[${WORDS}${WORDS}\\]`, 'gs');

const decoded = (bytes, code = 'x-user-defined') => new TextDecoder(code).decode(bytes);
const passed = (content, through) =>
  new Response(new Blob([content]).stream().pipeThrough(through)).arrayBuffer();
const plain = (_, letter) => ({ n: '\n', r: '\r' })[letter] ?? letter;

/** What stands in a field; of a choice, what is seen of it. */
function wordsIn(field) {
  const value = read(VALUE.exec(field)?.[1] ?? '()');
  const choices = new Map(Array.from(field.matchAll(CHOICES), pair => pair.slice(1).map(read)));
  return choices.get(value) ?? value;
}

/** Only what is all Latin stands there in another code. */
function read(words) {
  const bytes = words.startsWith('<')
    ? words.match(/[\da-f]{2}/gi).map(pair => Number.parseInt(pair, 16))
    : Array.from(words.slice(1, -1).replace(/\\(.)/gs, plain), byte => byte.charCodeAt(0) & 255);
  return decoded(Uint8Array.from(bytes), 'utf-16be');
}

/** Line by line, or letter by letter where each has its box. */
function textsOf(words, field, letters, [width, height]) {
  const base = Number(/ (\S+) Td/.exec(letters)[1]);
  // Where the engine can draw nothing at all it names no size.
  let size = Number(/(\S+) Tf/.exec(letters)?.[1] ?? 12);
  const text = (line, place, at) => {
    const font = `font-family="sans-serif" font-size="${size}" xml:space="preserve"`;
    const safe = line.replace(/[<&]/g, sign => `&#${sign.charCodeAt(0)};`);
    return `<text y="${height - base + 1.3 * size * place}" ${at} ${font}>${safe}</text>`;
  };
  if (isOf(BOXES, field)) {
    const step = width / Number(/\/MaxLen (\d+)/.exec(field)[1]);
    const turned = words.replace(/[a-z\d.,/-]+/gi, part => [...part].reverse().join(''));
    const middle = at => `x="${width - (at + 0.5) * step}" text-anchor="middle"`;
    return Array.from(turned, (letter, at) => text(letter, 0, middle(at))).join('');
  }
  const pen = new OffscreenCanvas(1, 1).getContext('2d');
  pen.font = `${size}px sans-serif`;
  const widthOf = line => pen.measureText(line).width;
  // Beside the arrow of a list.
  const end = width - (field.includes('/FT/Ch') ? 16 : 3);
  const lines = linesOf(words, widthOf, isOf(MANY_LINES, field) ? end - 3 : Infinity);
  const widest = Math.max(...lines.map(({ line }) => widthOf(line)));
  // The engine's own letters are narrower.
  size *= Math.min(1, (end - 3) / widest, (base + size) / (1.3 * size * lines.length));
  const side = isTurned => (isTurned ? `x="${end}" direction="rtl"` : 'x="3"');
  return lines.map(({ line, isTurned }, place) => text(line, place, side(isTurned))).join('');
}

function linesOf(words, widthOf, room) {
  return words.split(/\r\n?|[\n\v\f]/).flatMap(paragraph => {
    const isTurned = /^\P{L}*[\u0590-\u08ff]/u.test(paragraph);
    const lines = [''];
    for (const word of paragraph.split(/(?<= )/)) {
      const isFull = lines.at(-1) && widthOf(lines.at(-1) + word.trimEnd()) > room;
      lines.push(isFull ? word : lines.pop() + word);
    }
    return lines.map(line => ({ line: line.trimEnd(), isTurned }));
  });
}

const DOTS_PER_POINT = 8;

/** Older engines order the letters of all else that is drawn so by rules that tear brackets apart. */
async function pictureOf(texts, [width, height]) {
  const image = new Image();
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">`;
  image.src = `data:image/svg+xml,${encodeURIComponent(`${drawing}${texts}</svg>`)}`;
  await image.decode();
  const [across, down] = [width * DOTS_PER_POINT, height * DOTS_PER_POINT];
  const pen = new OffscreenCanvas(across, down).getContext('2d');
  pen.drawImage(image, 0, 0, across, down);
  const { data } = pen.getImageData(0, 0, across, down);
  let dots = '';
  for (let at = 3; at < data.length; at += 16) {
    const four = [0, 4, 8, 12].reduce((sum, dot) => 2 * sum + (data[at + dot] >> 7), 0);
    dots += four.toString(16);
  }
  const about = `/W ${across} /H ${down} /IM true /D [1 0] /F /AHx`;
  return `q ${width} 0 0 ${height} 0 0 cm BI ${about} ID ${dots}> EI Q\n`;
}
