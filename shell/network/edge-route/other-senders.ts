import { ownUrl } from "../../../lib/net/request";

/** The reason why a write may not leave, if there is one. */
type Judge = (method: string, url: URL | undefined) => string | false;

/** What `fetch` would refuse must not leave as a scripted request, a beacon or a form either. */
export function guardOtherSenders(reasonAgainst: Judge): void {
  const judge = (method: string, address: string | URL) => reasonAgainst(method.toUpperCase(), ownUrl(String(address)));
  const judgeRequest = new WeakMap<XMLHttpRequest, () => string | false>();
  const { open, send } = XMLHttpRequest.prototype;
  const sendBeacon = navigator.sendBeacon.bind(navigator);

  XMLHttpRequest.prototype.open = function (method: string, address: string | URL, ...rest: unknown[]) {
    judgeRequest.set(this, () => judge(method, address));
    Reflect.apply(open, this, [method, address, ...rest]);
  };
  XMLHttpRequest.prototype.send = function (body) {
    const reason = judgeRequest.get(this)?.();
    if (reason) throw new DOMException(reason, "NetworkError");
    send.call(this, body);
  };
  navigator.sendBeacon = (address, data) => !judge("POST", address) && sendBeacon(address, data);

  function guardForm(event: SubmitEvent): void {
    // Attributes, not properties: a field named "action" or "method" would shadow those.
    const attribute = (name: string) => (event.target instanceof Element && event.target.getAttribute(name)) || "";
    if (!judge(attribute("method"), attribute("action"))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  document.addEventListener("submit", guardForm, true);
}
