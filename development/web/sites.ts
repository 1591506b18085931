/*
 * Maps host names to the sites that answer for them and holds the simple pages that need no module
 * of their own. The proxy of the played web looks a name up in this map and refuses those it
 * doesn't find; the HTTPS servers then use the same map to pick the site for a request. The start
 * page links to the sites and also to names that are meant to fail.
 */
import { askingSite } from './asking-site.ts';
import { documentSites } from './document-sites.ts';
import { downloadSite } from './download-site.ts';
import { formSite } from './form-site.ts';
import { mailSite } from './mail-site.ts';
import { mediaSite } from './media-site.ts';
import { membersSite } from './members-site.ts';
import { type Site, sendPage } from './site.ts';

const START_HOST = 'start.example';
/** Its certificate is trusted by nobody. */
export const UNTRUSTED_HOST = 'selfmade.example';
/** Takes every connection and says nothing. */
export const SILENT_HOST = 'silent.example';

/** By their names; what people write there is forgotten with the run. */
export function openSites(): Readonly<Record<string, Site>> {
  // SILENT_HOST has no entry, because the proxy holds its connection before it looks here. Mail
  // and form sites are made by a call, so a new run gets a new mailbox. The page constants stand
  // further down and are read at a visit, when the module has finished loading; reading them while
  // it loads would throw.
  return {
    [START_HOST]: visit =>
      sendPage(visit, { title: 'Start', body: visit.url.pathname === '/' ? START : LINKED }),
    'mail.harborpost.example': mailSite(),
    'permits.cityhall.example': formSite(),
    'files.toolbench.example': downloadSite,
    'media.citylights.example': mediaSite,
    'meet.example': askingSite,
    'members.example': membersSite,
    'album.example': visit => sendPage(visit, { title: 'Album', body: ALBUM }),
    'old.example': visit =>
      sendPage(visit, { title: 'Old', body: '<h1>An old site, encrypted by now</h1>' }),
    'broken.example': ({ response }) => response.writeHead(500).end(),
    'busy.example': visit => sendPage(visit, { title: 'Busy', body: BUSY }),
    // The proxy hands this name to a second server with a certificate of its own, which the pin
    // given to the browser doesn't cover. The page shows up just where a browser accepts that
    // certificate regardless.
    [UNTRUSTED_HOST]: visit =>
      sendPage(visit, { title: 'Self-made', body: '<h1>Nobody should see this page</h1>' }),
    ...documentSites(),
  };
}

/**
 * Links are absolute, as they lead to other hosts, and the two special names are taken from the
 * constants so that they can't drift from what the proxy compares. The twenty repeated paragraphs
 * make the page long enough for the jump to #bottom to scroll.
 */
const START = `<h1>Start</h1>
<p>A small web, played on this computer for development.</p>
<h2>Sites</h2><ul>
<li><a href="https://mail.harborpost.example/">Harbor Post</a>: web mail
<li><a href="https://permits.cityhall.example/">City Hall</a>: a long form
<li><a href="https://files.toolbench.example/">Toolbench</a>: downloads
<li><a href="https://media.citylights.example/">City Lights</a>: a film, a sound, a PDF
<li><a href="https://linden.sharepoint.com/">Linden on SharePoint</a>: documents that can be written in
<li><a href="https://meet.example/">Meeting point</a>: asks for camera, microphone, place, notices and screen
<li><a href="https://members.example/">Members</a>: asks for a name and a password ("dana" and "harbor")
<li><a href="https://album.example/">Album</a>: has a picture that only members see
</ul>
<h2>Links of every kind</h2><ul>
<li><a href="/linked" target="_blank">In a new window</a>
<li><button onclick="window.open().document.write('Hello')">A window to write in</button>
<li><a href="#bottom">Further down on this page</a>
<li><a href="http://old.example/">Without encryption (http:)</a>
<li><a href="mailto:dana@harborpost.example?subject=Hello">A mail address</a>
<li><a href="tel:+97231234567">A phone number</a>
<li><a href="ms-word:ofe|u|https://linden.sharepoint.com/sites/team/Contract.docx">A document for the computer's own Word</a>
<li><a href="https://${UNTRUSTED_HOST}/">A certificate that nobody trusts</a>
<li><a href="https://www.online-casino.example/">A site that is blocked</a>
<li><a href="https://paypal-help.example/checkout">A site that only looks like another</a>
<li><a href="https://${SILENT_HOST}/">A site that doesn't answer</a>
<li><a href="https://gone.example/">A site that doesn't exist</a>
<li><a href="https://broken.example/">A site that answers with an error and no page</a>
<li><a href="https://busy.example/">A page that hangs</a>
</ul>
${'<p>Some more text to scroll past.</p>'.repeat(20)}<h2 id="bottom">Further down</h2>`;

/**
 * Stands for whatever path of the start host isn't the root, /linked among them.
 */
const LINKED = '<h1>The linked page</h1><p><a href="/">Back to the start</a></p>';

/**
 * The picture lives on the members' host, which answers 401 until a name and a password are given,
 * so here the question comes from a host other than the page's own.
 */
const ALBUM = `<h1>Album</h1><p><img src="https://members.example/picture.svg" alt="For members"></p>`;

// Ends after a while: nobody waits longer, and a forgotten one must not warm the computer for ever.
const BUSY = `<h1>A page that hangs</h1><p><textarea>Written before it hung</textarea></p>
<button onclick="for (const end = Date.now() + 120_000; Date.now() < end;);">Hang for two minutes</button>`;
