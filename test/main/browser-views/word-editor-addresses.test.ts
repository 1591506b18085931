/*
 * Pins down which addresses the Word editor policy accepts, using plain strings and no view. The
 * tables cover four decisions: the SharePoint origin a document is opened from, whether a link
 * leads to a Word document, what role an address plays around an open document, and whether a
 * sign-in window may open. Most rows differ from an accepted one in a single detail, so a failing
 * row points at the rule that changed.
 */
import { expect, test } from 'vitest';
import {
  canOpenWordAuthDialog,
  isWordAuthEntry,
  isWordAuthNavigation,
  isWordDocument,
  isWordServiceUrl,
  wordEditorSharePointOrigin,
} from '../../../src/main/browser-views/editors/managed-word-editor-policy.ts';

const APP = 'https://workspace.test/desktop';
const SITE = 'https://contoso.sharepoint.com';

// The raw text is judged as well as the parsed address. A URL parser would trim the leading space
// and read the backslash as a slash, ending up at the right host both times, yet both are refused.
// So are a port, a user name, plain http and an address of more than 16,384 characters.
test.each([
  [`${SITE}/sites/a/Notes.docx?web=1`, SITE],
  ['https://contoso-my.sharepoint.cn/x', 'https://contoso-my.sharepoint.cn'],
  ['https://sharepoint.com/x', null],
  ['https://contoso.sharepoint.com.example/x', null],
  ['https://contosharepoint.com/x', null],
  ['https://contoso.sharepoint.com:8443/x', null],
  ['http://contoso.sharepoint.com/x', null],
  ['https://dana@contoso.sharepoint.com/x', null],
  [` ${SITE}/x`, null],
  [`${SITE}\\@example.com/x`, null],
  [`${SITE}/${'a'.repeat(16_384)}`, null],
])('a document at %.60s is opened from %s', (url, origin) => {
  expect(wordEditorSharePointOrigin(url)).toBe(origin);
});

// A plain path to a .docx counts only with web=1, whose name may be in any case. For Doc.aspx the
// file parameter decides, so Costs.xlsx is refused, and ':w:' counts only on a SharePoint host and
// without download=1.
test.each([
  [`${SITE}/:w:/s/team/Ea1?e=x`, true],
  [`${SITE}/:w:/r/sites/team/_layouts/15/Doc.aspx?sourcedoc=%7B1%7D&file=Notes.docx`, true],
  [`${SITE}/sites/a/_layouts/15/Doc.aspx?sourcedoc=%7B1%7D&file=Notes.docx&action=default`, true],
  [`${SITE}/sites/a/_layouts/15/WopiFrame.aspx?sourcedoc=/sites/a/Notes.doc`, true],
  [`${SITE}/sites/a/Documents/%D7%A1%D7%99%D7%9B%D7%95%D7%9D.docx?Web=1`, true],
  // The file itself, and what other programs show.
  [`${SITE}/sites/a/Documents/Notes.docx`, false],
  [`${SITE}/:w:/s/team/Ea1?download=1`, false],
  [`${SITE}/:x:/s/team/Ea1`, false],
  [`${SITE}/sites/a/_layouts/15/Doc.aspx?sourcedoc=%7B1%7D&file=Costs.xlsx`, false],
  [`${SITE}/sites/a/Forms/AllItems.aspx?id=%2FNotes.docx`, false],
  ['https://www.office.com/:w:/s/team/Ea1', false],
])('%s is a document to write in: %s', (url, is) => {
  expect(isWordDocument(url)).toBe(is);
});

test.each([
  // Whose page belongs to the document, where its sign-in may lead, and where it may begin.
  [`${SITE}/x`, true, false, false],
  ['https://other.sharepoint.com/x', false, false, false],
  ['https://word-edit.officeapps.live.com/we/', true, false, false],
  ['https://word.cloud.microsoft/', true, false, false],
  ['https://login.microsoftonline.com/common', false, true, true],
  ['http://login.microsoftonline.com/common', false, false, false],
  ['https://mysignins.microsoft.com/', false, true, false],
  ['https://workspace.test/api/auth/login?x=1', false, true, true],
  ['https://workspace.test/office-addin/word/auth-start', false, true, true],
  ['https://workspace.test/office-addin/word/auth-done', false, true, false],
  ['https://workspace.test/api/auth/callback', false, true, false],
  ['https://workspace.test/desktop', false, false, false],
  ['https://example.com/api/auth/login', false, false, false],
  ['about:blank', false, false, false],
])('%s', (url, isService, mayLead, mayBegin) => {
  // The app's own sign-in paths count only on the origin of APP, which is why the same path on
  // example.com gets three times false. A place where a sign-in may begin is also one it may lead
  // to, but not the reverse: auth-done and callback are only passed through.
  expect([
    isWordServiceUrl(url, SITE),
    isWordAuthNavigation(url, APP),
    isWordAuthEntry(url, APP),
  ]).toEqual([isService, mayLead, mayBegin]);
});

// Three addresses must all fit: the target is blank or a sign-in page, the asking page is the
// document or the app, and the editor stands on the document's site. Each refused row breaks one
// of them, and an empty referrer counts as broken.
test.each([
  ['about:blank', `${SITE}/x`, `${SITE}/x`, true],
  ['https://login.live.com/', 'https://workspace.test/desktop', `${SITE}/x`, true],
  ['about:blank', '', `${SITE}/x`, false],
  ['about:blank', 'https://example.com/', `${SITE}/x`, false],
  ['about:blank', `${SITE}/x`, 'https://example.com/', false],
  ['https://example.com/', `${SITE}/x`, `${SITE}/x`, false],
])('a sign-in at %s, asked for by %s beside %s: %s', (targetUrl, referrerUrl, editorUrl, opens) => {
  const asked = { targetUrl, referrerUrl, editorUrl, appUrl: APP, sharepointOrigin: SITE };
  expect(canOpenWordAuthDialog(asked)).toBe(opens);
});
