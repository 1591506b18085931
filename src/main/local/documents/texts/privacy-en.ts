/**
 * Holds the English privacy notice as one Markdown string without placeholders, so a reader of the
 * constant gets the text just as it stands here. The version label and the date each appear twice,
 * in the list at the top and in the closing line, and must change together. Clause 3.1 points back
 * to the table in section 2 with "listed above", so a row added there also falls under that
 * promise. Clauses are numbered by hand, so inserting one shifts those after it. A backtick, or a
 * dollar sign before an opening brace, has to be escaped, or it would end the literal or start a
 * substitution.
 */
export const PRIVACY_EN = `# Kelvora: privacy notice

- **Application:** Kelvora
- **Responsible:** Brellwick, the makers of Kelvora ("we")
- **Version:** local-1-0
- **In force from:** 1 January 2027

---

> **In one sentence:** your work stays on your computer; we only learn what your account needs.

---

## 1. What stays on your computer

1.1. Your documents, notes, mail, calendar and contacts, your PIN, your keys and your backups stay on your computer, or where you put them yourself. We never receive them.

1.2. The application keeps a small log of fixed sentences and error codes on your computer. It holds nothing of your work, and it is not sent to us.

1.3. The application sends no statistics about how you use it, and shows no advertisements.

## 2. What leaves your computer

| What | Who receives it | Why |
|---|---|---|
| Your account: e-mail address or name, and how you sign in | our account service | to know that the workspace is yours |
| This computer: its name, its operating system, the application's version, when it was last seen | our account service | to show you your computers and let you remove one |
| Which version of these documents you accepted, and when | our account service | to prove the acceptance |
| A question for a new version | our update service | to keep the application mended |
| What you send and fetch through a mailbox or a drive that you connected | the provider you chose | to do what you asked for |
| Web pages and radio stations that you look for or open | whoever lists or offers them | to find, show or play them |

2.1. As with every connection on the internet, whoever is asked sees your internet address.

2.2. The keys to your connected mailboxes and drives lie encrypted on your computer. Your computer speaks with those providers directly, not through us.

## 3. How long

3.1. The account service keeps what is listed above while you have the account. What you keep on your computer, you keep as long as you like.

## 4. Your rights

4.1. You can see what your account holds, take a copy of it, remove a computer from it and delete it, all from the account screens of the application.

4.2. You can remove the workspace from your computer at any time. The application then deletes its files and keys.

4.3. The law may give you further rights, such as to have something corrected or to complain to an authority. This notice takes none of them away.

## 5. Changes of this notice

5.1. When a new version comes with an update, the application shows it and asks you again.

*Version local-1-0, 1 January 2027*
`;
