// Every way out of the app ends on the sign-in page, after the app's last write. A confirmed draft holds the
// photographers' phone numbers and nothing that the server lacks; an unsent one waits for its author.
import { dropConfirmedDrafts } from "../../lib/domain/workday-drafts";

try {
  dropConfirmedDrafts(localStorage);
} catch {
  // A storage that cannot be read has nothing to give up.
}
