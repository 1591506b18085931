import type { DndBridge } from '../../../../src/shared/contracts/page-bridge/service-families.ts';

export type Quiet = ReturnType<typeof followQuiet>;

/** Whether the person wants no notifications; the program knows it, also after a lock. */
export function followQuiet({ getDND, setDND, onDNDChange }: DndBridge) {
  let isOn = false;
  const become = (next: boolean) => {
    isOn = next;
  };
  getDND().then(become, () => {});
  onDNDChange(become);
  return Object.freeze({ isOn: () => isOn, toggle: () => setDND(!isOn) });
}
