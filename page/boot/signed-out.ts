// Every way out of the app ends on the sign-in page, after the app's last write. A confirmed draft holds the
// photographers' phone numbers and nothing that the server lacks; an unsent one waits for its author.
import { DRAFTS_PREFIX, dropConfirmedDrafts } from "../../lib/domain/workday-drafts";
import { durableStorage, restoreDurable } from "../../lib/durable-storage";

// After a killed browser the draft in local storage may look confirmed while the database holds a later edit.
void restoreDurable(DRAFTS_PREFIX).then(() => dropConfirmedDrafts(durableStorage(DRAFTS_PREFIX).storage));
