/**
 * Holds the English terms of use as one Markdown string without placeholders. The short list near
 * the top repeats what numbered clauses settle: the recovery key rests on 3.2, the PIN on 4.1,
 * stopping on 9.1, so an edited clause may need its summary line edited too. The minimum age
 * stands both in the head and in 1.2, the version label and the date both in the head and in the
 * last line. Clause 1.1 leaves information about the user to the privacy notice, which carries the
 * same version label. Clause 10.1 promises that declining a new version leaves the workspace
 * usable, which binds whatever code asks for acceptance.
 */
export const TERMS_EN = `# Kelvora: terms of use

- **Application:** Kelvora, for one person on their own computer
- **Provided by:** Brellwick, the makers of Kelvora ("we")
- **Version:** local-1-0
- **In force from:** 1 January 2027
- **Minimum age:** 18

---

> **Important.** Your workspace lies on this computer only, encrypted. If you lose both this computer's key and your recovery key, nobody can open it again, and neither can we.

---

In short:

- Your work is yours and stays on your computer.
- Keep your recovery key and your backups in a safe place: they are the only way back.
- The account ties the workspace to you; the workspace opens with your PIN, also without the internet.
- You may stop at any time and take your work with you.

## 1. What these terms are about

1.1. These terms are an agreement between you and us about the use of Kelvora. You accept them before your first sign-in on a computer. What the application does with information about you is written in the privacy notice.

1.2. You must be at least 18 years old and use the application for yourself. One workspace belongs to one person.

## 2. Your workspace

2.1. Everything you keep in the workspace (documents, notes, mail, calendar, contacts) belongs to you. We get no rights in it and have no access to it.

2.2. The workspace is stored on your computer and encrypted with a key that your computer's own key store protects. There is no copy of it with us.

2.3. You are responsible for your backups. The application makes a backup into one encrypted file whenever you ask; keep it on another disk than the workspace. With the recovery key it can be restored on this computer or on a new one.

## 3. PIN and recovery key

3.1. The PIN opens the workspace on this computer. After wrong attempts the application makes you wait.

3.2. The recovery key opens the workspace when the PIN is forgotten, when this computer's key store was reset, when the workspace's folder was copied to another computer, or when a backup is restored on a new one. It is shown to you once and must be written down. We do not know it and cannot make it again.

## 4. The account

4.1. You sign in to your Vimra account once, to tie the workspace to you. Afterwards the workspace opens with the PIN alone.

4.2. Signing out, or closing the account, does not take the workspace away from you. What needs the account then stops working until you sign in again.

## 5. Services of others

5.1. You may connect mailboxes and cloud drives of other providers. This is your choice; their terms apply to them, and you can disconnect them at any time.

5.2. We are not responsible for what those services do, change or lose.

## 6. Fair use

6.1. Do not use the application to break the law or to harm others, and do not try to get into workspaces or accounts that are not yours.

## 7. Updates

7.1. The application looks for new versions of itself, and installs only those that carry our signature. Updates mend faults and may change how things work; they never take your work away.

## 8. What we promise and what we do not

8.1. We build the application with care, but we cannot promise that it is free of faults or fit for every purpose. It is provided as it is.

8.2. As far as the law allows, we are not liable for lost data where a backup or the recovery key would have brought it back. Nothing here limits rights that the law gives you and that cannot be given up, nor liability for intent or gross negligence.

## 9. The end of the agreement

9.1. You may stop at any time. The application can remove the whole workspace from your computer; make a backup first if you want to keep it.

9.2. If we stop the application, the copy on your computer keeps opening your workspace.

## 10. Changes of these terms

10.1. When a new version of these terms comes with an update, the application shows it and asks you again. You may decline: the workspace still opens, and you are asked again at the next start.

*Version local-1-0, 1 January 2027*
`;
