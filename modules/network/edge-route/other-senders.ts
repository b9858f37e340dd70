import { ownUrl } from "../../../lib/net/request";
import { isRefused, type Route } from "./allowed-writes";

/** What `fetch` would refuse on a reserve host must not leave as a scripted request, a beacon or a form either. */
export function guardOtherSenders(route: Route): void {
  const refuses = (method: string, address: string | URL) =>
    isRefused(route, method.toUpperCase(), ownUrl(String(address)));
  const refusedRequests = new WeakMap<XMLHttpRequest, boolean>();
  const { open, send } = XMLHttpRequest.prototype;
  const sendBeacon = navigator.sendBeacon.bind(navigator);

  XMLHttpRequest.prototype.open = function (method: string, address: string | URL, ...rest: unknown[]) {
    refusedRequests.set(this, refuses(method, address));
    Reflect.apply(open, this, [method, address, ...rest]);
  };
  XMLHttpRequest.prototype.send = function (body) {
    if (refusedRequests.get(this))
      throw new DOMException("Резервный маршрут работает только на чтение", "NetworkError");
    send.call(this, body);
  };
  navigator.sendBeacon = (address, data) => !refuses("POST", address) && sendBeacon(address, data);

  function guardForm(event: SubmitEvent): void {
    // Attributes, not properties: a field named "action" or "method" would shadow those.
    const attribute = (name: string) => (event.target instanceof Element && event.target.getAttribute(name)) || "";
    if (!refuses(attribute("method"), attribute("action"))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  document.addEventListener("submit", guardForm, true);
}
