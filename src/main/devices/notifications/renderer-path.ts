/** Whether a link stays inside the application's own page: an absolute path of it, or an anchor. */
export function isSafeRendererPath(link: unknown): link is string {
  if (typeof link !== 'string' || !/^[ -~\u0080-\uffff]*$/.test(link)) return false;
  return link.startsWith('#') || (/^\/(?![/\\])/.test(link) && !link.includes('://'));
}
