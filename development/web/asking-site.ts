/*
 * Serves one fixed page whose buttons ask the browser for camera, microphone, location, notices
 * and the screen, and whose output line tells what came of it. The asking happens wholly in the
 * page's own script.
 */
import { type Site, sendPage } from './site.ts';

/** Wants of the person and their computer whatever a page can want. */
export const askingSite: Site = visit => sendPage(visit, { title: 'Meeting point', body: PAGE });

/**
 * The `onclick` attributes call the script's top-level constants, which works only in a classic
 * script, not in a module. Refused notices don't pass through `refused`, as `requestPermission`
 * resolves with `denied`. A track without a label is told by its kind, such as `video`. `muted`
 * keeps the microphone from being played back.
 */
const PAGE = `<h1>Meeting point</h1>
<p><button onclick="hear({ video: true })">Camera</button>
<button onclick="hear({ audio: true })">Microphone</button>
<button onclick="hear({ video: true, audio: true })">Both</button>
<button onclick="locate()">Where I am</button>
<button onclick="notify()">Notices</button>
<button onclick="share()">Share the screen</button></p>
<p><output>Nothing was asked yet.</output></p>
<video autoplay muted width="480" height="270"></video>
<script>
  const answer = document.querySelector('output');
  const video = document.querySelector('video');
  const tell = words => { answer.value = words; };
  const refused = error => tell(error.name + ': ' + error.message);
  const show = stream => {
    video.srcObject = stream;
    tell('Given: ' + stream.getTracks().map(({ label, kind }) => label || kind).join(', '));
  };
  const hear = wanted => navigator.mediaDevices.getUserMedia(wanted).then(show, refused);
  const share = () => navigator.mediaDevices.getDisplayMedia({ video: true }).then(show, refused);
  const locate = () => navigator.geolocation.getCurrentPosition(
    ({ coords }) => tell('Given: ' + coords.latitude + ', ' + coords.longitude), refused);
  const notify = () => Notification.requestPermission().then(given => {
    tell('Notices: ' + given);
    if (given === 'granted') new Notification('Meeting point', { body: 'We begin in five minutes.' });
  });
</script>`;
