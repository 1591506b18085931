import { expect, test } from 'vitest';
import {
  analyzePaymentUrl,
  analyzeSuspiciousUrl,
  normalizePaymentSecurityPolicy,
} from '../../../src/main/web-safety/browser-security.ts';

const LISTS = {
  allowedDomains: ['allowed.test', 'paypal.com'],
  monitorDomains: ['watched.test', '*.below.test', 'stripe.com'],
};

test.each([
  ['monitor', 'js.stripe.com', 'monitor', 'payment-monitor-domain'],
  ['monitor', 'adyen.com', 'allow', 'payment-known-provider'],
  ['monitor', 'paypal.com', 'allow', 'payment-known-provider'],
  ['monitor', 'allowed.test', 'monitor', 'payment-detected'],
  ['monitor', 'below.test', 'monitor', 'payment-detected'],
  ['monitor', 'a.below.test', 'monitor', 'payment-monitor-domain'],
  ['allowlist', 'paypal.com', 'allow', 'payment-tenant-allowed'],
  ['allowlist', 'a.allowed.test', 'allow', 'payment-tenant-allowed'],
  ['allowlist', 'stripe.com', 'allow', 'payment-known-provider'],
  ['allowlist', 'watched.test', 'monitor', 'payment-monitor-domain'],
  ['allowlist', 'shop.test', 'block', 'payment-not-allowlisted'],
  ['block', 'paypal.com', 'allow', 'payment-tenant-allowed'],
  ['block', 'stripe.com', 'block', 'payment-block-mode'],
  ['block', 'watched.test', 'block', 'payment-block-mode'],
] as const)('mode %s, paying at %s: %s, %s', (mode, host, action, reason) => {
  const verdict = { isPaymentFlow: true, host, mode };
  const policy = { mode, ...LISTS };
  const url = `://${host}/pay`;
  expect(analyzePaymentUrl(`https${url}`, policy)).toEqual({ ...verdict, action, reason });
  expect(analyzePaymentUrl(`http${url}`, policy)).toEqual({
    ...verdict,
    action: 'block',
    reason: 'payment-not-https',
  });
});

test('a page on trial on this computer needs no encryption, but is judged like any other', () => {
  const reasons = ['localhost:3000', '127.0.0.1', '[::1]', '127.0.0.2'].map(
    host => analyzePaymentUrl(`http://${host}/pay`, { mode: 'block', ...LISTS }).reason,
  );
  expect(reasons).toEqual([...Array(3).fill('payment-block-mode'), 'payment-not-https']);
});

test.each([
  ['https://shop.test/pay', true],
  ['https://shop.test/a/Checkout.html', true],
  ['https://shop.test/billing?x=1', true],
  ['https://shop.test/a?invoice=7', true],
  ['https://shop.test/a?x=1&card', true],
  ['https://shop.test/pay-now', true],
  ['https://shop.test/pay_now', true],
  ['https://shop.test/secure-payment/', true],
  ['https://shop.test/securepay', true],
  ['https://shop.test/3ds/', true],
  ['https://www.paypal.com/', true],
  ['https://pay.google.com/', true],
  ['https://shop.test/', false],
  ['https://pay.shop.test/', false],
  ['https://shop.test/a?next=checkout', false],
  ['https://shop.test/#/pay', false],
  ['https://shop.test/payload', false],
  ['https://shop.test/postcards', false],
  ['https://notpaypal.com/', false],
  ['shop.test/pay', false],
])('somebody pays at %s: %s', (url, pays) => {
  expect(analyzePaymentUrl(url, { mode: 'monitor', ...LISTS }).isPaymentFlow).toBe(pays);
});

test.each([
  ['shop.test', 'block', 'invalid-url'],
  ['https://user@shop.test/', 'block', 'credentials-in-url'],
  ['https://:secret@shop.test/', 'block', 'credentials-in-url'],
  ['https://8.8.8.8/pay', 'block', 'payment-ip-host'],
  ['https://134744072/pay', 'block', 'payment-ip-host'],
  ['https://[2606:4700::1111]/pay', 'block', 'payment-ip-host'],
  ['http://127.0.0.1:3000/pay', 'allow', 'none'],
  ['https://8.8.8.8/', 'allow', 'none'],
  ['https://paypal.shop.test/', 'monitor', 'brand-impersonation', 'paypal'],
  ['https://mypaypals.test/pay', 'block', 'payment-brand-impersonation', 'paypal'],
  ['https://paypal.com.shop.test/pay', 'block', 'payment-brand-impersonation', 'paypal'],
  ['https://stripe-google.test/', 'monitor', 'brand-impersonation', 'stripe'],
  ['https://pay.pal.test/', 'allow', 'none'],
  ['https://xn--pypal-4ve.com/', 'monitor', 'idn-host'],
  ['https://аdyen.com/pay', 'block', 'payment-idn-host'],
  ['https://a.b.c.d.shop.test/pay', 'monitor', 'deep-payment-subdomain'],
  ['https://a.b.c.d.shop.test/', 'allow', 'none'],
  ['https://a.b.c.shop.test/pay', 'allow', 'none'],
])('%s: %s, %s', (url, action, reason, detail?: string) => {
  const host = URL.canParse(url) ? new URL(url).hostname : '';
  expect(analyzeSuspiciousUrl(url)).toEqual({
    suspicious: action !== 'allow',
    action,
    reason,
    host,
    ...(detail && { detail }),
  });
});

/** Each is asked for where somebody pays, which is where a borrowed name is blocked. */
const TRUE_NAMES = [
  ...['www.paypal.com', 'www.paypalobjects.com', 'www.paypal.me'],
  ...['js.stripe.com', 'm.stripe.network', 'b.stripecdn.com', 'www.3stripes.net'],
  ...['pay.google.com', 'fonts.googleapis.com', 'www.googletagmanager.com', 'share.google'],
  ...['www.google.co.il', 'www.google.de', 'www.google.com.br', 'googleads.g.doubleclick.net'],
  ...['lh3.googleusercontent.com', 'www.google-analytics.com'],
  ...['login.microsoftonline.com', 'office.microsoft.com', 'outlook.office365.com'],
  ...['m365.cloud.microsoft', 'res.public.onecdn.static.microsoft', 'admin.cloud.microsoft'],
  ...['res.cdn.office.net', 'word-edit.officeapps.live.com', 'www.microsoft365.com'],
  ...['backoffice.sharepoint.com', 'office.sharepoint.com', 'office-cohen.crm4.dynamics.com'],
  ...['secure.aadcdn.microsoftonline-p.com', 'my.microsoftpersonalcontent.com'],
  ...['www.officedepot.com', 'www.postoffice.co.uk', 'backoffice.shop.test', 'onlyoffice.com'],
  ...['eu.docusign.net', 'account.adobe.com', 'assets.adobedtm.com', 'auth.services.adobe.com'],
  ...['app.icount.co.il', 'www.mauicounty.gov'],
];
const FALSE_NAMES = [
  ...['paypal.com.shop.test', 'paypal-login.test', 'mypaypals.test', 'paypa1.paypal.test'],
  ...['stripe-checkout.test', 'stripe.com-pay.test'],
  ...['googletagmanoger.com', 'google-pay.web.app', 'google.com.evil.test', 'google.test'],
  ...['microsoft-billing.azurewebsites.net', 'login-microsoft.com.evil.test', 'microsoft.test'],
  ...['microsoftonline.com.test', 'office365x.blob.core.windows.net', 'office-cloud-52.com'],
  ...['login.office.test', 'office365-login.test', 'sharepoint.com.office.test'],
  ...['docusign-documents.test', 'adobe-acrobat.test', 'icount-il.test'],
];

test('at its own addresses a company is never taken for one that borrows its name', () => {
  const isBlocked = (host: string) =>
    analyzeSuspiciousUrl(`https://${host}/invoice?card=1`).reason === 'payment-brand-impersonation';
  expect(TRUE_NAMES.filter(isBlocked)).toEqual([]);
  expect(FALSE_NAMES.filter(host => !isBlocked(host))).toEqual([]);
});

test.each([
  [undefined, { mode: 'block', allowedDomains: ['kept.test'], monitorDomains: [] }],
  [['allowlist'], { mode: 'block', allowedDomains: ['kept.test'], monitorDomains: [] }],
  [
    { mode: 'lax', allowedDomains: null },
    { mode: 'monitor', allowedDomains: ['kept.test'], monitorDomains: [] },
  ],
  [
    {
      mode: 'allowlist',
      allowedDomains: 'a.test',
      monitorDomains: [' B.test', 'a.test', 'b.test', 5, 'a b', ''],
    },
    { mode: 'allowlist', allowedDomains: [], monitorDomains: ['a.test', 'b.test'] },
  ],
])('reads the payment policy %j', (value, policy) => {
  const fallback = { mode: 'block', allowedDomains: ['kept.test'], monitorDomains: [] } as const;
  expect(normalizePaymentSecurityPolicy(value, fallback)).toEqual(policy);
});
