import type { ChatCardNavigation, ChatMessage, ChatTasksReply } from "../../../contracts/chat";
import type { Host } from "../../../contracts/host";
import { chatMessageLink } from "../../../lib/domain/chat-link";
import { chatSessionKey } from "../../../lib/domain/chat-session";
import { stickerFromBody } from "../../../lib/domain/chat-stickers";
import { globals } from "../../../lib/globals";
import type { OpenChat } from "../service/service";

const TITLE_LENGTH = 200;
const DESCRIPTION_LENGTH = 2000;

/** The link always ends the description: that is how the task finds its way back. */
export function taskDescription(body: string, link: string): string {
  const source = `\n\nИсточник: ${link}`;
  return body.slice(0, Math.max(0, DESCRIPTION_LENGTH - source.length)) + source;
}

/** Throws when another person has signed in meanwhile. */
function guardOf({ state }: Host, message: string): () => void {
  const key = chatSessionKey(state);
  return () => {
    if (!key || chatSessionKey(state) !== key) throw new Error(message);
  };
}

/** Rejects with a text for the person. The task exists only once they have sent the form. */
export async function makeTask({ host }: OpenChat, { roomId, id, body }: ChatMessage): Promise<void> {
  const demandSamePerson = guardOf(host, "Аккаунт изменился. Откройте сообщение заново");
  if (host.state.portalMode) throw new Error("Создание задач недоступно этому профилю");
  const link = chatMessageLink(roomId, id);
  if (!globals.openTaskDialogWith) throw new Error("Создание задач недоступно");
  const text = stickerFromBody(body) ? "" : body.trim();
  const [firstLine = ""] = text.split("\n");
  const title = (firstLine || "Задача из переписки").slice(0, TITLE_LENGTH);
  await globals.openTaskDialogWith({ title, descr: taskDescription(text, link) });
  const dialog = document.querySelector<HTMLDialogElement>("#taskDialog");
  try {
    demandSamePerson();
  } catch (error) {
    dialog?.close();
    throw error;
  }
  if (!dialog?.open) throw new Error("Не удалось открыть форму задачи");
}

let newestTask = 0;

/** Opens the task that was made from the message, as it is now. A newer opening takes over. */
export async function openLinkedTask(chat: OpenChat, message: ChatMessage, taskId: number): Promise<void> {
  const own = ++newestTask;
  const isCurrent = () => own === newestTask && !chat.signal.aborted;
  const query = new URLSearchParams({ messageIds: String(message.id), taskId: String(taskId) });
  const path = `/rooms/${encodeURIComponent(message.roomId)}/tasks?${query}`;
  const { selectedTask } = await chat.request<ChatTasksReply>(path);
  if (!isCurrent()) return;
  if (Number(selectedTask?.id) !== taskId) throw new Error("Задача больше недоступна. Обновите сообщение");
  if (!(await globals.openLinkedTask(selectedTask, isCurrent)) && isCurrent())
    throw new Error("Не удалось открыть задачу");
}

type CardOf<Type extends ChatCardNavigation["type"]> = Extract<ChatCardNavigation, { type: Type }>;

async function openPlan({ city, date, cityTitle = city }: CardOf<"day_plan">): Promise<void> {
  await globals.openDayPlan({ city, date, cityTitle });
}

async function openEmployee({ city, employeeId }: CardOf<"employee">): Promise<void> {
  await globalThis.TarkelDayPlanBridge?.openEmployeeById({ employeeId, city });
}

let newestPayout = 0;

/** The history of payouts shows the current city, so that changes first. A newer opening takes over. */
async function openEmployeePayout(host: Host, city: string, month: string, payoutId: string): Promise<void> {
  const own = ++newestPayout;
  if (!(await host.city.select(city))) throw new Error("Не удалось открыть город выплаты");
  // The payroll under it keeps its own month: what is paid there next counts for that one.
  await globals.openPayoutsHistory(month);
  if (own !== newestPayout) return;
  if (host.city.code() !== city) throw new Error("Контекст выплаты изменился. Откройте карточку заново");
  const row = document.querySelector<HTMLElement>(
    `dialog[open] .payout-history-row[data-key="${CSS.escape(payoutId)}"]`,
  );
  if (!row) throw new Error("Выплата больше недоступна в выбранном периоде");
  row.tabIndex = -1;
  row.scrollIntoView({ block: "center" });
  row.focus({ preventScroll: true });
}

/** Shows what a message's card is about. Rejects with a text for the person. */
export async function openCard({ host }: OpenChat, navigation: ChatCardNavigation): Promise<void> {
  const demandSamePerson = guardOf(host, "Аккаунт изменился. Откройте карточку заново");
  if (host.state.portalMode) throw new Error("Карточка CRM недоступна");
  if (navigation.type === "day_plan") await openPlan(navigation);
  else if (navigation.type === "employee") await openEmployee(navigation);
  else if (navigation.payoutKind === "employee")
    await openEmployeePayout(host, navigation.city, navigation.month, navigation.payoutId);
  else if (await host.navigate("regional")) await globals.openPaymentContext({ ...navigation });
  demandSamePerson();
}
