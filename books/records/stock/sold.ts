/** What was sold with a document or to a customer, or came back, in cents: without taxes and before discounts. */
export interface SoldLine {
  /** By which the file knows the document or the customer. */
  number: number;
  isReturn: boolean;
  day: number;
  sale: number;
  back: number;
  /** What that had cost, only of products that are wanted: of others nobody knows. */
  cost: number;
}

/**
 * There are hundreds of thousands of them, so they are numbers side by side: with an object for each it takes several
 * times as long. Whatever has a number has two places, one for what was sold and one for what came back.
 */
export class Sold {
  private readonly days: Float64Array;
  private readonly worths: Float64Array;
  private readonly costs: Float64Array;

  constructor(largest: number) {
    [this.days, this.worths, this.costs] = Array.from({ length: 3 }, () => new Float64Array(2 * largest + 2));
    this.days.fill(NaN);
  }

  add(number: number, isReturn: boolean, day: number, worth: number, cost: number): void {
    const place = 2 * number + (isReturn ? 1 : 0);
    this.days[place] = day;
    this.worths[place] += worth;
    this.costs[place] += cost;
  }

  /** Where there is anything. */
  places(): number[] {
    const places: number[] = [];
    for (let place = 0; place < this.days.length; place++) if (!Number.isNaN(this.days[place])) places.push(place);
    return places;
  }

  newestFirst(): number[] {
    const { days } = this;
    return this.places().sort((one, other) => days[other] - days[one]);
  }

  at(place: number): SoldLine {
    const [isReturn, worth] = [place % 2 === 1, this.worths[place]];
    const [sale, back] = isReturn ? [0, worth] : [worth, 0];
    return { number: place >> 1, isReturn, day: this.days[place], sale, back, cost: this.costs[place] };
  }

  together(): Pick<SoldLine, 'sale' | 'back' | 'cost'> {
    let [sale, back, cost] = [0, 0, 0];
    for (let place = 0; place < this.days.length; place += 2) {
      sale += this.worths[place];
      back += this.worths[place + 1];
      cost += this.costs[place] + this.costs[place + 1];
    }
    return { sale, back, cost };
  }
}
