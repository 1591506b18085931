/** What lies in everybody's played Google Drive. */
export const DRIVE_FILES = Object.freeze([
  { id: 'played-budget-2027', name: 'Budget 2027.xlsx', type: 'application/vnd.ms-excel' },
  { id: 'played-contract', name: 'Contract.pdf', type: 'application/pdf' },
  { id: 'played-holiday', name: 'Holiday.jpg', type: 'image/jpeg' },
  { id: 'played-minutes', name: 'Minutes.txt', type: 'text/plain' },
]);
/**
 * Derived from the list itself, so the fields of its entries decide the type and need no second
 * declaration.
 */
export type DriveFile = (typeof DRIVE_FILES)[number];
