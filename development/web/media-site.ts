/*
 * Serves a page with a moving picture and a sound, and links to a PDF. No media files are needed:
 * the page's script draws the picture on a canvas, and the sound and the PDF are made anew for
 * each request to their paths.
 */
import { type Site, sendNothing, sendPage } from './site.ts';
import { tone } from './tone.ts';

/** A film, a sound, a PDF, and pages that want to be printed or to fill the screen. */
export const mediaSite: Site = async visit => {
  const { response, url } = visit;
  switch (url.pathname) {
    case '/':
      return sendPage(visit, { title: 'City Lights', body: PAGE });
    case '/tone.wav':
      return response.writeHead(200, { 'content-type': 'audio/wav' }).end(tone());
    case '/programme.pdf':
      return response.writeHead(200, { 'content-type': 'application/pdf' }).end(await programme());
    default:
      return sendNothing(visit);
  }
};

async function programme(): Promise<Uint8Array> {
  // Loaded when the PDF is asked for, so the other paths work without the library.
  const { PDFDocument } = await import('pdf-lib');
  const document = await PDFDocument.create();
  document.setTitle('Programme');
  // One page a day, in points: 420 by 595 is about A5.
  for (const day of ['Monday', 'Tuesday', 'Wednesday']) {
    document
      .addPage([420, 595])
      .drawText(`City Lights, ${day}\n\n18:00 The Harbor\n20:30 Two Trains`);
  }
  return document.save();
}

/**
 * The canvas is redrawn every 50 ms, which matches the 20 frames a second that are captured. The
 * square crosses the 640 pixels in 6.4 seconds, and its top moves between 70 and 230, so it stays
 * in view. The video is muted because browsers may refuse to start one with sound before a click.
 */
const PAGE = `<h1>City Lights</h1>
<video controls muted width="640" height="360"></video>
<p><button onclick="document.querySelector('video').requestFullscreen()">Fill the screen</button>
<button onclick="print()">Print</button></p>
<p><audio controls loop src="/tone.wav"></audio></p>
<p><a href="/programme.pdf">The programme as a PDF</a></p>
<script>
  const picture = Object.assign(document.createElement('canvas'), { width: 640, height: 360 });
  const pen = picture.getContext('2d');
  function draw(now) {
    pen.fillStyle = '#152238';
    pen.fillRect(0, 0, 640, 360);
    pen.fillStyle = '#ffd166';
    pen.fillRect((now / 10) % 640, 150 + 80 * Math.sin(now / 500), 40, 40);
  }
  draw(0);
  setInterval(() => draw(performance.now()), 50);
  const video = document.querySelector('video');
  video.srcObject = picture.captureStream(20);
  video.play();
</script>`;
