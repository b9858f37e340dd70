// PLACEHOLDER
export function startWorkdayScreen(): void {}
