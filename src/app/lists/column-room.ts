import { isFigure, type Column } from '../../../books/core/tables/table.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';

/** More before a text that follows a figure, which ends where the text begins. */
const behindFigure = 8;
const closerBy = 4;
/** The least for texts that share the rest. */
const nameWidth = 72;
/** Before less of a name is seen, columns stand closer to each other. */
const shortNames = 130;
/** So much of the names is shown before columns of less weight are, and before the others spread. */
const readableNames = 150;
const wholeNames = 400;

type Sort = Pick<Column, 'kind' | 'width' | 'isWhole' | 'weight'>;

/** Texts without a width of their own share what the others leave; the first of them are the names. */
export const isSharing = ({ kind, width, isWhole }: Sort): boolean => kind === 'text' && !width && !isWhole;
/** What a row is known by: the name, and what else is not only said beside it, such as the goods that somebody bought. */
const isRead = (column: Sort): boolean => isSharing(column) && column.weight !== 'soft';
const isBeside = (column: Sort): boolean => isSharing(column) && !isRead(column);

/** All in pixels. */
interface Needs<Row> {
  /** What the texts of each column need, by its field. */
  columns: Readonly<Record<string, number>>;
  /** What its heading needs to stand in one line. */
  heading(column: Column<Row>): number;
  /** The fields of columns in which something stands. */
  filled: ReadonlySet<string>;
  /** What stands beside the columns takes so much. */
  beside: number;
  /** Whether it scrolls sideways before any column is left out. */
  scrolls: boolean;
}

/** How the columns of a table share its room. */
export class ColumnRoom<Row extends object> {
  /** In a narrow window some give way, so that names can be read and no figure is out of sight. */
  readonly columns: readonly Column<Row>[];
  /** So that names keep some room beside the figures; a window that has less scrolls sideways. */
  readonly least: number;
  /** Where a little is missing, columns stand so much closer to each other before anything is cut or out of sight. */
  readonly closer: number;
  private readonly needs: Needs<Row>;
  /** The least that is seen of a name. */
  private readonly ofNames: number = nameWidth;
  /** The names take the rest. */
  private readonly names: Column<Row> | undefined;

  constructor(all: readonly Column<Row>[], needs: Needs<Row>, width: number) {
    this.needs = needs;
    this.columns = this.fitting(all, width);
    // Who scrolls anyway shall not have to guess what the names are.
    if (needs.scrolls && this.cuts(this.columns, readableNames, width)) this.ofNames = readableNames;
    this.names = this.columns.find(isSharing);
    this.closer = this.widthFor(this.columns) + this.moreFor(this.columns, shortNames) > width ? closerBy : 0;
    this.least = this.widthFor(this.columns) - sumOf(this.columns, (column) => this.savedOn(column));
  }

  private fitting(all: readonly Column<Row>[], width: number): readonly Column<Row>[] {
    const { filled, scrolls } = this.needs;
    let columns = all;
    if (filled.size && this.cuts(columns, wholeNames, width, isSharing))
      columns = columns.filter((column, place) => !place || isFigure(column) || filled.has(column.field));
    while (!scrolls && this.cuts(columns, readableNames, width)) {
      const last = columns.findLast(({ givesWay }) => givesWay);
      if (!last) break;
      columns = columns.filter((column) => column !== last);
    }
    return columns;
  }

  /** Whether there is no room for so much of each text that is read. */
  private cuts(columns: readonly Column<Row>[], most: number, width: number, texts = isRead): boolean {
    return this.widthFor(columns) + this.moreFor(columns, most, texts) > width;
  }

  private widthFor(columns: readonly Column<Row>[]): number {
    return sumOf(columns, (column) => this.leastOf(column, columns)) + this.needs.beside;
  }

  private leastOf(column: Column<Row>, columns: readonly Column<Row>[]): number {
    const before = columns[columns.indexOf(column) - 1];
    const apart = before && isFigure(before) && !isFigure(column) ? behindFigure : 0;
    const whole = this.needs.columns[column.field];
    return apart + (isSharing(column) ? Math.max(nameWidth, Math.min(this.ofNames, whole)) : whole);
  }

  /** What it takes beyond that to show so much of each text that is read. */
  private moreFor(columns: readonly Column<Row>[], most: number, texts = isRead): number {
    const more = ({ field }: Column<Row>) => Math.max(0, Math.min(most, this.needs.columns[field]) - nameWidth);
    return sumOf(columns.filter(texts), more);
  }

  /** Names can be shorter still where otherwise a figure would be out of sight; who scrolls gets there anyway. */
  private savedOn(column: Column<Row>): number {
    return (isSharing(column) && !this.needs.scrolls ? 3 : 1) * this.closer;
  }

  /** How much of the room that is left a column would take. */
  private shareOf(column: Column<Row>): number {
    if (!isSharing(column)) return (column.width ?? 0) / 1300;
    return isRead(column) ? 0.4 : 0.1;
  }

  /** What a heading needs beyond its column to stand in one line. */
  private wrappedBy(column: Column<Row>): number {
    return isSharing(column) ? 0 : Math.max(0, this.needs.heading(column) - this.needs.columns[column.field]);
  }

  /** As CSS has it; the other columns share the room that is left when names stand there whole. */
  widthOf(column: Column<Row>): string | null {
    const { columns, names } = this;
    if (column === names) return null;
    const least = this.leastOf(column, columns) - this.savedOn(column);
    const free = (taken = 0) => `max(0px, 100cqw - ${this.least + taken}px)`;
    const forNames = this.moreFor(columns, wholeNames);
    const forOthers = this.moreFor(columns, Infinity, isBeside);
    const spread = (share: number) => `${share.toFixed(4)} * ${free(forNames + forOthers)}`;
    // However many they are, some is left for the names, and for headings that would be wrapped.
    const asked = sumOf(columns, (other) => (other === names ? 0 : this.shareOf(other)));
    const scale = Math.min(1, 0.8 / asked);
    const share = this.shareOf(column) * scale;
    if (isSharing(column)) {
      const whole = this.needs.columns[column.field];
      // What stands before it comes first; then those of its weight share what is left.
      const alike = columns.filter((other) => other !== names && isRead(other) === isRead(column));
      const part = Math.max(0, whole - nameWidth) / (this.moreFor(alike, Infinity, isSharing) || 1);
      const rest = free(isRead(column) ? this.moreFor([names!], wholeNames) : forNames);
      const most = `${least}px + max(${free()} / ${isRead(column) ? 2 : 4}, ${part.toFixed(4)} * ${rest})`;
      return `clamp(${least}px, ${whole - this.closer}px + ${spread(share)}, ${most})`;
    }
    const wrapped = this.wrappedBy(column);
    const ofHeadings = (1 - scale * asked) / (sumOf(columns, (other) => this.wrappedBy(other)) || 1);
    return `calc(${least}px + max(${spread(share)}, min(${wrapped}px, ${spread(wrapped * ofHeadings)})))`;
  }
}
