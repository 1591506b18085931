import { parse } from 'papaparse';
import type { ComponentChildren } from 'preact';
import { beginsFromRight } from '../typing/lines-side.ts';

type Rows = readonly (readonly string[])[];

/** The engine lays out more only after seconds. */
export const MOST_ROWS = 5_000;

export const isTable = (name: string) => /\.[ct]sv$/i.test(name);

export const rowsOf = (text: string): Rows =>
  parse<string[]>(text, { preview: MOST_ROWS, skipEmptyLines: true }).data;

interface TableRowsProps {
  readonly rows: Rows;
  readonly drawn?: (field: string) => ComponentChildren;
}

export function TableRows({ rows, drawn = field => field }: TableRowsProps) {
  return (
    <table dir={beginsFromRight(rows.flat().join(' ')) ? 'rtl' : 'ltr'}>
      <tbody>
        {rows.map((fields, row) => (
          <tr key={row}>
            {fields.map((field, column) => (
              <td key={column}>{drawn(field)}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
