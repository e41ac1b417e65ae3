import { usualDetection, type DocumentDetectionConfig } from "../documents/document-detection-service.ts";
import type { DocumentQuad } from "../documents/document-quad.ts";
import { SheetPhotos, type SheetPhotoParts } from "../documents/sheet-photos.ts";
import { CardTurner, type CardTurnerParts } from "./card-turner.ts";

export type CardPhotoParts = SheetPhotoParts &
  CardTurnerParts & {
    readonly photos: { moveFileToDirectory(category: "card", source: string): Promise<string | undefined> };
  };

export type StoredCard = {
  /** The card alone, upright. */
  readonly cardPath: string;
  /** The photo as it was taken, or the card's when that is all there is. */
  readonly photoPath: string;
};

/** The card of a live picture lies well below the size of a sheet. */
export const cardDetection: DocumentDetectionConfig = {
  ...usualDetection,
  minAreaThreshold: 0.05,
  maxResults: 1,
};

/** Takes a card's photo, cuts the card out and turns it upright. No photo stays behind but those that are filed. */
export class CardPhotos extends SheetPhotos<CardPhotoParts> {
  private readonly turner = new CardTurner(this.parts);

  constructor(parts: CardPhotoParts) {
    super(parts, {
      logName: "CardStateMachine",
      word: "卡片",
      cutName: "card_cropped",
      expandRatio: 0.1,
      detection: cardDetection,
    });
  }

  /** Nothing when it could not be kept, or when nobody wants it any more. */
  async keep(photo: string, preview: readonly DocumentQuad[], signal: AbortSignal): Promise<StoredCard | undefined> {
    const leftovers = new Set([photo]);
    const file = async (path: string) => {
      const filed = await this.parts.photos.moveFileToDirectory("card", path);
      if (filed !== undefined) leftovers.delete(path);
      // Nobody wants it any more: it goes with the rest.
      if (filed !== undefined && signal.aborted) leftovers.add(filed);
      return filed;
    };
    try {
      const [quad] = await this.findAgain(photo, preview);
      if (signal.aborted) return undefined;
      const card = (quad && (await this.cutOut(photo, quad, leftovers))) ?? photo;
      if (!signal.aborted) await this.turner.turnUpright(card, signal);
      if (signal.aborted) return undefined;
      const cardPath = await file(card);
      if (cardPath === undefined) {
        this.log(() => "保存卡片图片失败");
        return undefined;
      }
      this.log(() => `卡片图片已保存到: ${cardPath}`);
      const photoPath = (card === photo ? undefined : await file(photo)) ?? cardPath;
      if (!signal.aborted) return { cardPath, photoPath };
      leftovers.add(cardPath);
      return undefined;
    } finally {
      for (const path of leftovers) await this.remove(path);
    }
  }
}
