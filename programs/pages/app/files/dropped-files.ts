import type { TargetedDragEvent } from 'preact';
import { useState } from 'preact/hooks';

export const hasFiles = ({ dataTransfer }: DragEvent) =>
  dataTransfer?.types.includes('Files') === true;

/** Nobody takes them elsewhere: the engine would open them as pages. */
export function refuseDroppedFiles(): void {
  addEventListener('dragover', event => {
    if (event.defaultPrevented || !hasFiles(event)) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  });
}

/** For an element on which the person may drop files of the computer. */
export function useDroppedFiles(take: (files: readonly File[]) => void) {
  const [isAbove, setAbove] = useState(false);
  const accept = (event: DragEvent) => {
    if (!hasFiles(event)) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy';
    setAbove(true);
  };
  return {
    /** They would be taken here. */
    isAbove,
    listeners: {
      // Asked alone where the hand lets them go as they come to another element.
      onDragEnter: accept,
      onDragOver: accept,
      onDragLeave({ currentTarget, relatedTarget }: TargetedDragEvent<HTMLElement>) {
        const isInside = relatedTarget instanceof Node && currentTarget.contains(relatedTarget);
        if (!isInside) setAbove(false);
      },
      onDrop(event: DragEvent) {
        setAbove(false);
        if (!hasFiles(event)) return;
        event.preventDefault();
        take(Array.from(event.dataTransfer?.files ?? []));
      },
    },
  };
}
