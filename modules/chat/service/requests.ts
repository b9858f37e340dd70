import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { exchange, USUAL_LIMIT_MS } from "../../../lib/net/api";
import { asRecord, asText } from "../../../lib/parse";

export const CHAT_API = "/api/team-chat";
export const ROOMS = "/rooms?includeMembers=0";
export const UNREACHABLE = "Не удалось связаться с сервером. Проверь соединение.";

/** What not every server has: there it is done in another way, or the person is told so. */
const EXTRAS = [
  /^\/(direct|attention|cards|workspace)\b/,
  /^\/rooms\/[^/?]+(\/(library|scheduled)\b.*|\/attachments\/.*\/transcript)?$/,
  /^\/messages\/\d+\/(?!edit$|delete$)/,
];
const NO_SUCH_ADDRESS = [404, 405, 501];
const LACKING = "lacking";

/** The message is for the person. */
export class ChatFailure extends Error {
  constructor(
    message: string,
    /** 0 when no answer came. */
    readonly status: number,
    readonly code = "",
  ) {
    super(message);
  }

  /** Whether the server may have carried the write out, or may do so later. A final refusal has not. */
  get isTemporary(): boolean {
    return this.status === 0 || this.status === 429 || (this.status >= 500 && this.code !== LACKING);
  }
}

/** The server has no such address, so it is of no use to ask again. */
export function isLacking(error: unknown): boolean {
  return error instanceof ChatFailure && error.code === LACKING;
}

export interface RequestOptions {
  /** The stay in a room, for a read that nobody waits for afterwards. */
  signal?: AbortSignal;
  method?: "GET" | "POST";
  limitMs?: number;
}

/** `path` is relative to the chat's address. With a body it is a write. */
export type ChatRequest = <Answer extends Reply = Reply>(
  path: string,
  body?: object,
  options?: RequestOptions,
) => Promise<Answer>;

interface RequestParts {
  host: Host;
  /** Of the person's session. */
  signal: AbortSignal;
  /** Empty until the first answer has named the person. */
  actorId(): string;
  isReadOnly(): boolean;
  /** The server has refused the person something that they had: a room, or the whole chat. */
  denied(path: string, failure: ChatFailure): void;
  /** Empties what was deleted, before anybody sees the answer. */
  clean<Answer>(answer: Answer): Answer;
}

const TEXTS: Readonly<Record<string, string>> = {
  forbidden: "Нет доступа к этой переписке.",
  actor_changed: "Аккаунт изменился. Открой чаты заново перед отправкой.",
  not_found: "Сообщение или переписка больше недоступны.",
  client_key_conflict: "Ключ операции уже занят. Открой форму заново, чтобы создать новую команду.",
  revision_conflict: "Настройки уже изменил другой участник. Обнови сведения и проверь изменения.",
  attachment_too_large: "Файл превышает разрешённый размер.",
  rate_limited: "Слишком много запросов. Попробуй чуть позже.",
};

function failureOf(status: number, reply: Reply): ChatFailure {
  const told = asRecord(reply.error);
  const code = asText(told.code ?? reply.code ?? reply.error);
  const text = TEXTS[code] ?? (asText(reply.message) || asText(told.message ?? reply.error));
  return new ChatFailure(text || `Ошибка сервера (${status})`, status, code);
}

function encode(body: object, expectedActorId: string): RequestInit {
  const fields = { ...body, ...(expectedActorId && { expectedActorId }) };
  return { headers: { "Content-Type": "application/json" }, body: JSON.stringify(fields) };
}

/** A list that the server leaves out is empty. Of rooms it would say that the person has lost them all. */
function withItems(path: string, reply: Reply): Reply {
  return /^\/(rooms\?|bootstrap)/.test(path) ? reply : { ...reply, items: reply.items ?? reply.people ?? [] };
}

export function createRequests({ host, signal, actorId, isReadOnly, denied, clean }: RequestParts): ChatRequest {
  async function send(path: string, init: RequestInit, limitMs: number, caller?: AbortSignal) {
    const signals = caller ? [signal, caller] : [signal];
    try {
      return await exchange(
        host.transport,
        `${CHAT_API}${path}`,
        { ...init, signal: AbortSignal.any(signals) },
        limitMs,
      );
    } catch (error) {
      if (signal.aborted) throw new ChatFailure("Подключение чата изменилось.", 409, "service_stopped");
      // Whoever left the room is told nothing.
      if (caller?.aborted) throw error;
      const isLate = error instanceof DOMException && error.name === "TimeoutError";
      throw new ChatFailure(isLate ? "Сервер не ответил вовремя. Попробуй ещё раз." : UNREACHABLE, 0);
    }
  }

  return async function request<Answer extends Reply>(
    path: string,
    body?: object,
    { signal: caller, method = body ? "POST" : "GET", limitMs = USUAL_LIMIT_MS }: RequestOptions = {},
  ): Promise<Answer> {
    if (body && isReadOnly()) throw new ChatFailure("Режим наблюдателя: только просмотр.", 403, "read_only");
    const init = { method, cache: "no-store", ...(body && encode(body, actorId())) } as const;
    const { response, reply } = await send(path, init, limitMs, caller);
    if (signal.aborted) throw new ChatFailure("Подключение чата изменилось.", 409, "service_stopped");

    if (response.ok && reply.ok !== false) return clean(withItems(path, reply)) as Answer;
    const { status } = response;
    const told = failureOf(status, reply);
    if (NO_SUCH_ADDRESS.includes(status) && told.code !== "not_found" && EXTRAS.some((extra) => extra.test(path)))
      throw new ChatFailure("На этом сервере такой возможности чата пока нет.", status, LACKING);
    const failure = reply.receiptUnknown
      ? // A success that cannot be read proves nothing: the write may well have arrived.
        new ChatFailure("Сервер вернул неполный ответ. Повтори запрос.", response.ok ? 502 : status)
      : told;
    denied(path, failure);
    throw failure;
  };
}
