import { accepted } from "../../../lib/net/api";
import type { JsonAnswer, WorkdayContext } from "../context";

export interface ReadTools {
  context: WorkdayContext;
  /** True after a 401 or 403, which has then taken every duel and rating off the screen. */
  denied(answer: JsonAnswer): boolean;
  repaint(): void;
}

export const FRESH_READ: RequestInit = { cache: "no-store" };

export function isDenial({ response }: JsonAnswer): boolean {
  return response.status === 401 || response.status === 403;
}

export function acceptedReply({ response, data }: JsonAnswer, fallback: string) {
  return accepted({ response, reply: data }, fallback);
}
