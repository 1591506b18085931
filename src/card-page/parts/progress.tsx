import type { Progress } from '../../shared/contracts/local-window-contract.ts';

/** What is being done now; the bar moves by itself where nothing is counted. */
export function Steps({
  step,
  progress,
}: {
  readonly step: string | null;
  readonly progress?: Progress | null | undefined;
}) {
  return (
    <div class="steps">
      {progress ? (
        <progress value={progress.done} max={progress.total} aria-labelledby="step" />
      ) : (
        <div class="moving" />
      )}
      <output id="step">{step}</output>
    </div>
  );
}
