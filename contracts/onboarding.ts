import type { RosterEmployee } from "./team";

export interface OnboardingTemplateStep {
  id: string;
  step: string;
  /** False once it is archived. */
  active: boolean;
}

export interface OnboardingStep {
  step_id: string;
  step: string;
  done: boolean;
  done_at: string | null;
  note: string;
  active: boolean;
}

/** The counts are the server's, and leave archived steps out. */
export interface OnboardingChecklist {
  steps: OnboardingStep[];
  done: number;
  total: number;
}

export type Newcomer = Pick<RosterEmployee, "id" | "full_name" | "status" | "hired_at">;

declare global {
  interface Globals {
    /** Does nothing for anybody but an administrator. */
    openOnboarding(employee: Newcomer): void | Promise<void>;
  }
}
