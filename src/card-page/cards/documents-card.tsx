/*
 * Asks for agreement to the terms and the privacy notice, and gives way to the reader or to the
 * card for a refusal. DocumentsCard picks the screen from the view and owns the two ticks, which
 * it lends to `Agreement`. Reading, declining and accepting all leave as actions, and the view
 * that follows decides what is drawn next.
 */
import { useEffect, useState } from 'preact/hooks';
import type { DocumentKind, DocumentsScreen } from '../../shared/contracts/documents-view.ts';
import type { UiKey } from '../../shared/texts/window-texts.ts';
import { type CardProps, useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card, Problem } from '../parts/card.tsx';
import { useProblem } from '../parts/waits.ts';
import { DOCUMENT_NAMES, DocumentReader } from './document-reader.tsx';

export function DocumentsCard({ view: { documents } }: CardProps<'documents'>) {
  // Kept here, so that reading a document takes no tick away.
  const ticks = useState<Ticks>({ adult: false, accepted: false });
  const [, setTicks] = ticks;
  const { declined } = documents;
  // A refusal takes back the acceptance but not the age: both ticks set become `adult` true and
  // `accepted` false. The function form works on the latest ticks, so they need not be a
  // dependency.
  useEffect(() => {
    if (declined) setTicks(({ adult }) => ({ adult, accepted: false }));
  }, [declined, setTicks]);
  // An open document goes before the refusal, so it can be read from either state. This return has
  // to stay below the hooks, which must run in the same order on every drawing.
  if (documents.reading) return <DocumentReader key="reading" reading={documents.reading} />;
  return declined ? (
    <Declined key="declined" />
  ) : (
    <Agreement key="agreement" documents={documents} ticks={ticks} />
  );
}

function Declined() {
  const { t } = useCard();
  return (
    <Card title={t('termsTitle')}>
      <p>{t('termsDeclinedBody')}</p>
      <div class="buttons">
        <Ask action="closeDocument" look="primary" says="readAgain" />
        <Ask action="quit" says="close" />
      </div>
    </Card>
  );
}

interface Ticks {
  readonly adult: boolean;
  readonly accepted: boolean;
}

interface AgreementProps {
  readonly documents: DocumentsScreen;
  /**
   * The setter replaces both ticks at once, so whoever changes one must pass the other along.
   */
  readonly ticks: [Ticks, (ticks: Ticks) => void];
}

function Agreement({ documents, ticks }: AgreementProps) {
  const { view, t, act } = useCard();
  const [{ adult, accepted }, setTicks] = ticks;
  const problem = useProblem(view.error);
  const { mode, changed = [], draftMark, adultAge, adultAgeBlank, versions } = documents;
  const isNew = mode === 'first';
  // `adultAgeBlank`, where given, stands in the sentence instead of the number.
  const age = adultAgeBlank ?? String(adultAge);

  function agree(event: Event) {
    // Keeps the browser from submitting the form itself, which would reload the page. The ticks
    // are tested here as well as on the button, so nothing is sent unless both are set.
    event.preventDefault();
    if (adult && accepted) act('acceptDocuments', { adult, accepted });
  }
  return (
    <Card title={t(isNew ? 'termsTitle' : changedTitle(changed))}>
      <p>{t(isNew ? 'termsBody' : 'termsChangedBody')}</p>
      {draftMark && <p class="warning">{draftMark}</p>}
      <ul class="rows">
        {(['terms', 'privacy'] as const).map(kind => (
          <li key={kind}>
            <div>
              <strong id={kind}>{t(DOCUMENT_NAMES[kind])}</strong>
              <small>{t('documentVersion', { version: versions[kind] })}</small>
            </div>
            <Ask action="readDocument" values={[kind]} about={kind} says="readDocument" />
          </li>
        ))}
      </ul>
      <form onSubmit={agree}>
        <p>{t('termsConfirmLead')}</p>
        <Tick checked={adult} onTick={adult => setTicks({ adult, accepted })}>
          {t('termsAdult', { age })}
        </Tick>
        <Tick checked={accepted} onTick={accepted => setTicks({ adult, accepted })}>
          {t('termsAccept')}
        </Tick>
        <Problem>{problem.text}</Problem>
        <div class="buttons">
          <button type="submit" class="primary" disabled={!adult || !accepted || view.busy}>
            {t('termsAgree')}
          </button>
          <Ask action="declineDocuments" says="termsDecline" />
        </div>
      </form>
    </Card>
  );
}

/**
 * Holds no state of its own: the box shows `checked`, and a change is only reported to the owner.
 * The label encloses the box, so a click on the words ticks it too.
 */
export function Tick({
  checked,
  onTick,
  children,
}: {
  readonly checked: boolean;
  readonly onTick: (checked: boolean) => void;
  readonly children: string;
}) {
  return (
    <label class="tick">
      <input
        type="checkbox"
        checked={checked}
        onChange={({ currentTarget }) => onTick(currentTarget.checked)}
      />
      {children}
    </label>
  );
}

/**
 * Two changed documents get the common title and none named gets a general one. A single one gets
 * its own: ['privacy'] gives 'privacyChangedTitle'.
 */
function changedTitle(changed: readonly DocumentKind[]): UiKey {
  if (changed.length > 1) return 'termsChangedTitle';
  if (changed.length === 0) return 'documentsChangedTitle';
  return changed[0] === 'terms' ? 'termsOfUseChangedTitle' : 'privacyChangedTitle';
}
