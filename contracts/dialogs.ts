export interface ConfirmOptions {
  okLabel?: string;
  danger?: boolean;
}

export interface PromptOptions {
  title?: string;
  label?: string;
  placeholder?: string;
  value?: string;
  okText?: string;
  multiline?: boolean;
}

export interface DangerOptions {
  title?: string;
  detail?: string;
  placeholder?: string;
  okText?: string;
  /** "neutral" for the review of an event instead of a protected change. */
  tone?: "neutral" | "danger";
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
