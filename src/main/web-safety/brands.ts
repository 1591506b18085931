import { deepFreeze } from '../../shared/deep-freeze.ts';
import { matchesDomainList } from './domain-list.ts';
import { GOOGLE_SITE } from './known-hosts.ts';
import { SHAREPOINT_DOMAINS } from './service-hosts.ts';

/** The brand whose word stands in a host that is none of its owner's. */
export function borrowedBrand(host: string): string | undefined {
  return BRANDS.find(
    ({ word, said, hosts, site }) =>
      host.includes(word) &&
      said?.test(host) !== false &&
      !matchesDomainList(host, hosts) &&
      !site?.test(host),
  )?.word;
}

interface Brand {
  readonly word: string;
  /** Where the same letters often stand in other words: how they mean the brand. */
  readonly said?: RegExp;
  /**
   * Whose names hold the word truly. None below which anybody may put a page, such as
   * `azurewebsites.net`.
   */
  readonly hosts: readonly string[];
  readonly site?: RegExp;
}

/** One company, whose hosts bear either word. */
const MICROSOFT = [
  ...listed(`
    microsoft microsoft.com microsoft.net microsoft.us microsoft365.com s-microsoft.com
    microsoftonline.com microsoftonline.us microsoftonline.cn microsoftonline.de
    microsoftonline-p.com microsoftonline-p.net microsoftazuread-sso.com
    microsoftpersonalcontent.com microsoftstream.com microsofttranslator.com
    office office.com office.net office365.com office365.us
    live.com live.net outlook.com onedrive.com skype.com visualstudio.com
  `),
  // Here a host begins with a customer's name, such as that of a back office.
  'dynamics.com',
  ...SHAREPOINT_DOMAINS,
];

/** In the order in which they are tried. */
const BRANDS: readonly Brand[] = deepFreeze([
  {
    word: 'paypal',
    hosts: listed('paypal.com paypal.me paypalobjects.com paypal-community.com paypal-corp.com'),
  },
  {
    word: 'stripe',
    said: /stripe(?![ds])/,
    hosts: listed('stripe.com stripe.dev stripe.network stripeassets.com stripecdn.com'),
  },
  {
    word: 'google',
    site: GOOGLE_SITE,
    hosts: listed(`
      google googleapis.com googleapis.cn googleusercontent.com googlevideo.com
      google-analytics.com googletagmanager.com googletagservices.com googleoptimize.com
      googleadservices.com googlesyndication.com googletraveladservices.com doubleclick.net
      googlecommerce.com googledrive.com googlegroups.com googlemail.com googleplay.com
      googleblog.com googlecode.com googlesource.com withgoogle.com
    `),
  },
  { word: 'microsoft', hosts: MICROSOFT },
  {
    word: 'office',
    // In a longer word it is anybody's: a post office, a back office, a seller of desks.
    said: /(?<![a-z])office(?![a-z])/,
    hosts: MICROSOFT,
  },
  {
    word: 'docusign',
    hosts: listed(`
      docusign.com docusign.net docusign.mil docusign.ca docusign.co.uk docusign.com.au
      docusign.com.br docusign.de docusign.fr
    `),
  },
  {
    word: 'adobe',
    hosts: listed(`
      adobe.com adobe.io adobe.net adobeaemcloud.com adobeccstatic.com adobeconnect.com
      adobedc.net adobedtm.com adobeioruntime.net adobelogin.com adoberesources.net
      adobesign.com adobesigncdn.com adobespark-assets.com adobess.com adobetag.com
      adobetarget.com demdex.net omtrdc.net
    `),
  },
  // Not a county, whose people pay their taxes on its pages: that of Miami, or of Maui.
  { word: 'icount', said: /icount(?!er|ies|y)/, hosts: ['icount.co.il'] },
]);

function listed(hosts: string): readonly string[] {
  return hosts.trim().split(/\s+/);
}
