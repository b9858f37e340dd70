/** Where in the screen of team and access a link from another screen wants to land. */
export interface TeamAccessIntent {
  section?: "appointments" | "access" | "hiring";
  /** An `accountKey`. */
  personPrincipal?: string;
  /** Whoever has no access to the city yet: their card opens, so that it can be given. */
  login?: string;
  /** A photographer who is to get a login. */
  employeeId?: string;
  /** The city has no manager yet: the form of a new account opens for theirs. */
  lacksManager?: boolean;
}

export interface TeamAccessContext {
  /** Who is signed in; empty without a session. */
  actorKey: string;
  /** Changes with the rights. */
  scopeKey: string;
  permissionsFresh: boolean;
}

/** What opening that screen needs of the controller. Every answer but `true` is a refusal. */
export interface TeamAccessHost {
  getTeamAccessContext(): TeamAccessContext;
  currentTeamAccessCity(): string;
  selectTeamAccessCity(code: string): Promise<boolean>;
  settleTeamAccessSettingsRoute(): Promise<boolean>;
  beforeTeamAccessWorkdayLeave(): Promise<boolean>;
}
