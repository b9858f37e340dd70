// A refusal that came as a new page would empty all three passwords. So the form stays, and only its message changes.
import { USUAL_LIMIT_MS } from "../../lib/net/api";
import { withinLimit } from "../../lib/net/request";

async function submit(form: HTMLFormElement): Promise<string> {
  const body = new URLSearchParams([...new FormData(form)].map(([name, value]) => [name, String(value)]));
  const answer = await withinLimit(USUAL_LIMIT_MS, undefined, async (signal) => {
    const response = await fetch(form.action, { method: "POST", body, redirect: "manual", signal });
    return response.type === "opaqueredirect" ? undefined : response.text();
  });
  // The server leads on once the password is changed, and to the sign-in once the session has ended.
  if (answer === undefined) {
    location.replace("/");
    return "";
  }
  const page = new DOMParser().parseFromString(answer, "text/html");
  return page.querySelector("[role=alert]")?.textContent || "Сервер не ответил. Проверь подключение и повтори";
}

document.addEventListener("submit", (event) => {
  const form = event.target as HTMLFormElement;
  event.preventDefault();
  const say = (text: string) => form.querySelector("[role=alert]")?.replaceChildren(text);
  const button = form.querySelector<HTMLButtonElement>("[type=submit]");
  if (!button || button.disabled) return;
  say("");
  button.disabled = true;
  submit(form)
    .then(say, () => say("Нет сети — проверь подключение и повтори"))
    .finally(() => {
      button.disabled = false;
    });
});
