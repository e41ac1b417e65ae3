import type { SubLink } from "../way/sub-link.ts";

/** What can be told of a piece, each once. */
type PieceEvent = "curveAhead" | "curveEntered" | "curveEnded" | "endEntered" | "passageAhead" | "passageEntered";

type Memory = {
  readonly told: Set<PieceEvent>;
  announcedAt?: number;
  nearest: number;
  /** How far away the walker has gone since they left. */
  farthest?: number;
};

/** So much further away than it was at its nearest, a place has been left: who comes again needs its words again. */
const leaving = 20;
/** Positions waver: less isn't coming again. */
const returning = 3;

/** Remembers what a walker has been told, as long as they are near it. */
export class ToldEvents {
  private readonly pieces = new Map<number, Memory>();

  isTold = (piece: SubLink, event: PieceEvent) => this.pieces.get(piece.index)?.told.has(event) ?? false;

  /** The metres at which the turn or crossing at a piece's end was announced last. */
  announcedAt = (piece: SubLink) => this.pieces.get(piece.index)?.announcedAt;

  /** As "3 endEntered". */
  get all(): ReadonlySet<string> {
    return new Set([...this.pieces].flatMap(([piece, { told }]) => [...told].map((event) => `${piece} ${event}`)));
  }

  tell(piece: SubLink, event: PieceEvent) {
    this.memoryOf(piece).told.add(event);
  }

  announce(piece: SubLink, metres: number) {
    this.memoryOf(piece).announcedAt = metres;
  }

  /**
   * Forgets a place when the walker turns towards it again, not while they still walk away: what lies behind them isn't
   * ahead. `metresTo` gives the way to a piece's end, negative behind it.
   */
  forgetWhatIsLeft(metresTo: (piece: number) => number) {
    for (const [piece, memory] of this.pieces) {
      const metres = Math.abs(metresTo(piece));
      memory.nearest = Math.min(memory.nearest, metres);
      if (memory.farthest !== undefined && metres < memory.farthest - returning) this.pieces.delete(piece);
      else if (metres > memory.nearest + leaving) memory.farthest = Math.max(memory.farthest ?? 0, metres);
    }
  }

  forgetAll() {
    this.pieces.clear();
  }

  private memoryOf({ index }: SubLink) {
    const memory = this.pieces.get(index) ?? { told: new Set(), nearest: Infinity };
    this.pieces.set(index, memory);
    return memory;
  }
}
