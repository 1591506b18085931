import { parse } from 'papaparse';
import type { ComponentChildren } from 'preact';

type Rows = readonly (readonly string[])[];

export const isTable = (name: string) => /\.[ct]sv$/i.test(name);

export const rowsOf = (text: string): Rows => parse<string[]>(text, { skipEmptyLines: true }).data;

/** The engine lays out more only after seconds. */
const MOST_FIELDS = 30_000;

export const firstRows = (rows: Rows): Rows =>
  rows.slice(0, Math.ceil((rows.length * MOST_FIELDS) / rows.flat().length));

/** Telephone numbers, dates and names have no more letters, and stay in one line. */
const SHORT = 20;

interface TableRowsProps {
  readonly rows: Rows;
  /** Else it runs as what it stands in. */
  readonly dir?: 'ltr' | 'rtl';
  readonly drawn?: (field: string) => ComponentChildren;
}

export const TableRows = ({ rows, dir, drawn = field => field }: TableRowsProps) => (
  <table dir={dir}>
    <tbody>
      {rows.map((fields, row) => (
        <tr key={row}>
          {fields.map((field, column) => (
            <td key={column} class={field.length > SHORT ? '' : 'short'}>
              {drawn(field)}
            </td>
          ))}
        </tr>
      ))}
    </tbody>
  </table>
);
