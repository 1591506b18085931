/*
 * Draws a legal document from typed blocks and runs. `BlockOf` picks the element for a block and
 * `runOf` the one for each run in it. A pressed link travels up as a number into the reader's
 * state, which swaps the back button for a question; only a yes there sends the number on to be
 * opened.
 */
import type { JSX } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import type {
  Block,
  DocumentKind,
  DocumentReading,
  Run,
  Runs,
} from '../../shared/contracts/documents-view.ts';
import { LANGUAGE_DIRECTION } from '../../shared/texts/shell-language.ts';
import type { UiKey } from '../../shared/texts/window-texts.ts';
import { useCard } from '../card-context.ts';
import { Ask, Turn } from '../parts/ask.tsx';
import { Card } from '../parts/card.tsx';
import { useEscape } from '../parts/escape.ts';

/**
 * `satisfies` demands a name for every kind of document, while `as const` keeps the exact text
 * keys for `t`.
 */
export const DOCUMENT_NAMES = {
  terms: 'termsOfUse',
  privacy: 'privacyNotice',
} as const satisfies Record<DocumentKind, UiKey>;

type OpenLink = (link: number) => void;

/** A whole document; its links are named by number, and the main side knows where they lead. */
export function DocumentReader({ reading }: { readonly reading: DocumentReading }) {
  const { view, act, t } = useCard();
  // Null means that no question stands. Compare with null and not by truth, or a link numbered 0
  // would never be asked about.
  const [link, setLink] = useState<number | null>(null);
  // Escape takes back one step at a time: first the question, and the document only when none
  // stands.
  useEscape(() => {
    if (link === null) act('closeDocument');
    else setLink(null);
  });
  // The article takes `lang` and direction from the reading's own language, which can differ from
  // the card's when a fallback is shown.
  const { kind, language, fallback, blocks, links } = reading;
  return (
    <Card wide title={t(DOCUMENT_NAMES[kind])}>
      {fallback && view.language === 'ar' && <p class="warning">{t('documentArabicMissing')}</p>}
      <article class="document" lang={language} dir={LANGUAGE_DIRECTION[language]}>
        {blocks.map((block, place) => (
          <BlockOf key={place} block={block} onLink={setLink} />
        ))}
      </article>
      {link === null ? (
        <div class="buttons">
          <Ask action="closeDocument" look="primary" says="back" />
        </div>
      ) : (
        <LinkQuestion link={link} address={links[link]} onClose={() => setLink(null)} />
      )}
    </Card>
  );
}

interface LinkQuestionProps {
  readonly link: number;
  /**
   * Only for display, and undefined when `links` has no entry under the number. What is sent is
   * the number.
   */
  readonly address: string | undefined;
  readonly onClose: () => void;
}

/** Takes the focus while it stands, and gives it back to the link. */
function LinkQuestion({ link, address, onClose }: LinkQuestionProps) {
  const { t, act } = useCard();
  const question = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Must be read before the focus moves, or the question would remember its own button. The
    // empty dependency list makes this run once as the question appears and clean up once as it
    // goes.
    const before = document.activeElement;
    question.current?.querySelector('button')?.focus();
    return () => before instanceof HTMLElement && before.focus();
  }, []);
  function open() {
    act('openDocumentLink', link);
    onClose();
  }
  return (
    <div class="asks-link" role="alertdialog" aria-labelledby="link-question" ref={question}>
      <p id="link-question">
        {t('openLinkTitle')} <bdi dir="ltr">{address}</bdi>
      </p>
      <div class="buttons">
        <Turn look="primary" onTurn={open} says="openLinkButton" />
        <Turn look="plain" onTurn={onClose} says="cancel" />
      </div>
    </div>
  );
}

function BlockOf({ block, onLink }: { readonly block: Block; readonly onLink: OpenLink }) {
  const runs = (of: Runs) => of.map((run, place) => runOf(run, place, onLink));
  // There is no default, so a new kind of block needs its own case here.
  switch (block.kind) {
    case 'p':
      return <p>{runs(block.runs)}</p>;
    // Headings go down one level: h1 becomes `h2`, and h3 becomes `h4`.
    case 'h1':
      return <h2>{runs(block.runs)}</h2>;
    case 'h2':
      return <h3>{runs(block.runs)}</h3>;
    case 'h3':
      return <h4>{runs(block.runs)}</h4>;
    case 'rule':
      return <hr />;
    case 'quote':
      return (
        <blockquote>
          {block.paragraphs.map((paragraph, place) => (
            <p key={place}>{runs(paragraph)}</p>
          ))}
        </blockquote>
      );
    case 'list': {
      const items = block.items.map((item, place) => <li key={place}>{runs(item)}</li>);
      // `start` keeps the numbering of a list that does not begin at 1: with 4, its items count 4,
      // 5, 6.
      return block.ordered ? <ol start={block.start}>{items}</ol> : <ul>{items}</ul>;
    }
    case 'table':
      return (
        <table>
          <thead>
            <tr>
              {block.header.map((cell, column) => (
                <th key={column}>{runs(cell)}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {block.rows.map((row, line) => (
              <tr key={line}>
                {row.map((cell, column) => (
                  <td key={column}>{runs(cell)}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      );
  }
}

/**
 * Runs are told apart by the key they carry. Bold and italic hold their text under that key, while
 * a link holds its number there and its words in `text`. The link is a button without an address,
 * so a press can only report the number.
 */
function runOf(run: Run, place: number, onLink: OpenLink): JSX.Element | string {
  if ('bold' in run) return <strong key={place}>{run.bold}</strong>;
  if ('italic' in run) return <em key={place}>{run.italic}</em>;
  if (!('link' in run)) return run.text;
  return (
    <button key={place} type="button" class="link" onClick={() => onLink(run.link)}>
      {run.text}
    </button>
  );
}
