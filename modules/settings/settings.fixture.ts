import { createHost } from "../../app/door/host";
import { heldHost } from "../../lib/screen/ground.fixture";
import { state } from "../../shell/state";

/** The host of one pane, over the given line. Every question is answered with yes. */
export function paneHost(request: typeof fetch) {
  const { transport, signal, toast, confirm, capture } = heldHost().host;
  confirm.mockResolvedValue(true);
  const nowhere = async () => false;
  const dialogs = { toast, confirm, prompt: async () => null, danger: async () => null };
  const ways = { navigate: nowhere, reveal: nowhere, load: nowhere, selectCity: nowhere };
  const host = createHost({ state, signal, capture, transport: { ...transport, request }, ...dialogs, ...ways });
  return { host, showToast: toast, askConfirm: confirm };
}
