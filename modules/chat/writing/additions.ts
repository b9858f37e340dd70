import type { Html } from "../../../contracts/html";
import { createAttachments } from "../files/attachments";
import { createVoice } from "../files/voice";
import { createTemplates } from "../personal/templates";
import { createStickers } from "../stickers/addition";
import type { MenuItem } from "../view/menu";
import type { Composer, ComposerState } from "./composer";
import { createMore } from "./more";
import { createRecipients } from "./recipients";

interface ComposerFlags {
  /** Files of this draft are still on their way. */
  isUploading?: boolean;
  isRecording?: boolean;
  /** A recording waits to be heard and sent. */
  hasVoice?: boolean;
}

/**
 * What another part puts into every composer. It calls `composer.paint()` after each change of what it shows, and
 * marks its buttons with `data-act`.
 */
export interface ComposerAddition {
  flags?(): ComposerFlags;
  /** A row over the text: chosen files, a recording. */
  strip?(state: ComposerState): Html | false;
  /** What the paper clip offers. */
  menu?(state: ComposerState): readonly MenuItem[];
  /** A button before the text. */
  tools?(state: ComposerState): Html | false;
  /** A button after the text, before "send". */
  ending?(state: ComposerState): Html | false;
  /** One of its `data-act` buttons was pressed. Names of others are to be passed over. */
  act?(name: string): unknown;
  /** A key was pressed in the text. True keeps it from the composer, which would send at Enter. */
  key?(event: KeyboardEvent): boolean;
}

/** In the order in which they are shown. Made once for each composer. */
export function createAdditions(composer: Composer): readonly ComposerAddition[] {
  return [
    createAttachments(composer),
    createRecipients(composer),
    createMore(composer),
    createTemplates(composer),
    createStickers(composer),
    createVoice(composer),
  ];
}
