import { isRecord } from "../../../lib/parse";
import { captureReadScope } from "../cabinet";
import { askGame, receiptSoundScope } from "../game-feedback";

/** Taken before a read of the earnings. Only a live one may sound a check that came another way. */
export function listenForReceipts({ isLive }: { isLive: boolean }) {
  const scope = receiptSoundScope();
  const isUndisturbed = captureReadScope({ quiet: true });
  return {
    /** With nothing when the read failed. */
    heard(earnings: unknown): void {
      askGame((game) =>
        isRecord(earnings)
          ? game.receiptSoundEarnings?.(earnings, scope, isLive && isUndisturbed())
          : game.receiptSoundReset?.(scope),
      );
    },
  };
}
