import type Quill from 'quill';
import { Delta, type Parchment } from 'quill';
import { TableBody, TableCell, TableContainer, TableRow } from 'quill/formats/table';

type Scroll = Quill['scroll'];

/** With what the editor keeps to itself. */
type OpenScroll = Pick<Scroll, keyof Scroll> & {
  createBlock(attributes: Record<string, unknown>, next?: Parchment.Blot): Parchment.Blot;
};

/**
 * The editor puts each cell into the page by itself, wraps each into a table, and then joins these one by
 * one, which halts the window for seconds. Here a table is filled before the page has it.
 */
export function buildTables(quill: Quill): void {
  const scroll = quill.scroll as unknown as OpenScroll;
  const createBlock = scroll.createBlock.bind(scroll);
  const batchEnd = scroll.batchEnd.bind(scroll);
  const insertContents = scroll.insertContents.bind(scroll);
  let unseen: TableContainer[] = [];

  function tableBefore(next?: Parchment.Blot): TableContainer {
    const before = next ? next.prev : scroll.children.tail;
    if (before instanceof TableContainer) return before;
    const table = scroll.create(TableContainer.blotName) as TableContainer;
    scroll.children.insertBefore(table, next ?? null);
    table.parent = scroll;
    unseen.push(table);
    return table;
  }

  scroll.insertContents = (index, contents) => insertContents(index, withPlainCells(contents));

  scroll.createBlock = (attributes, next) => {
    const { table: rowId, ...formats } = attributes;
    if (!rowId) return createBlock(attributes, next);
    const cell = scroll.create(TableCell.blotName, rowId) as TableCell;
    rowFor(cell, tableBefore(next)).appendChild(cell);
    for (const [name, value] of Object.entries(formats)) cell.formatAt(0, 1, name, value);
    return cell;
  };

  scroll.batchEnd = () => {
    for (const table of unseen) {
      tidy(table);
      scroll.domNode.insertBefore(table.domNode, table.next?.domNode ?? null);
      table.attach();
    }
    unseen = [];
    batchEnd();
  };
}

function rowFor(cell: TableCell, table: TableContainer): Parchment.ParentBlot {
  const body = lastOr(table, TableBody);
  const row = lastOr(body, TableRow);
  const neighbour = row.children.tail as TableCell | null;
  if (!neighbour || neighbour.formats().table === cell.formats().table) return row;
  const next = cell.scroll.create(TableRow.blotName) as TableRow;
  body.appendChild(next);
  return next;
}

function lastOr(parent: Parchment.ParentBlot, kind: typeof TableBody | typeof TableRow) {
  const last = parent.children.tail;
  if (last instanceof kind) return last;
  const made = parent.scroll.create(kind.blotName) as Parchment.ParentBlot;
  parent.appendChild(made);
  return made;
}

function tidy(blot: Parchment.Blot): void {
  if ('children' in blot) (blot as Parchment.ParentBlot).children.forEach(tidy);
  blot.optimize({});
}

/** That a text stands in a cell is said by the end of its line alone, or each text would be formatted anew. */
function withPlainCells({ ops }: Delta): Delta {
  return new Delta(
    ops.flatMap((op) => {
      if (typeof op.insert !== 'string' || !op.attributes?.table) return op;
      const formats = Object.entries(op.attributes).filter(([name]) => name !== 'table');
      const attributes = formats.length > 0 ? Object.fromEntries(formats) : undefined;
      return op.insert
        .split(/(\n)/)
        .filter(Boolean)
        .map((insert) => (insert === '\n' ? { ...op, insert } : { insert, attributes }));
    }),
  );
}
