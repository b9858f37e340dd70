// PLACEHOLDER
export function startTasksModule(): void {}
