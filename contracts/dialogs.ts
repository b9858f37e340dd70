/** One side of a conflict. */
export interface ConflictVersion {
  label: string;
  value: string;
  /** Lines that people typed; they are not translated. */
  details?: readonly string[];
}

export interface ConfirmOptions {
  okLabel?: string;
  cancelLabel?: string;
  danger?: boolean;
  /** "Yes" leaves all as it is, so whoever presses Enter unread gives that answer. */
  changesNothing?: boolean;
  /** News that must not vanish unread as a toast would: the first line is the title, and there is nothing to cancel. */
  notice?: boolean;
  /** For a question whose "no" does something, too: called for the button alone, not when it is closed unanswered. */
  declined?(): void;
  /** Shown side by side for the person to choose from. */
  versions?: readonly ConflictVersion[];
}

/**
 * What an answer is for. The dialog waits for it, and closes with true. Else it stays with what was typed, for another try: also
 * after an error, which it tells. A question that is another one by now gives its new words.
 */
export type SendAnswer<Answer> = (answer: Answer) => Promise<boolean | { title: string; detail?: string }>;

export interface PromptOptions {
  title?: string;
  label?: string;
  placeholder?: string;
  value?: string;
  /** Of a number: stands behind the field, and makes it one. */
  unit?: string;
  okText?: string;
  /** For a question that may stay unanswered. */
  cancelText?: string;
  multiline?: boolean;
  send?: SendAnswer<string>;
}

export interface DangerOptions {
  title?: string;
  detail?: string;
  placeholder?: string;
  okText?: string;
  /** "neutral" for the review of an event instead of a protected change. */
  tone?: "neutral" | "danger";
  /** False where only the reason is kept. */
  takesProof?: boolean;
  send?: SendAnswer<DangerDecision>;
}

export interface DangerProof {
  name: string;
  /** The whole file as a data URL. */
  data: string;
}

export interface DangerDecision {
  reason: string;
  proof: DangerProof | null;
}

export interface ErrorStateOptions {
  detail?: string;
  noRetry?: boolean;
}
