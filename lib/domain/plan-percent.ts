/** In whole per cent. It reads 100 only once the plan is reached: at 99.6 % somebody would stop for the day. */
export function planPercent(taken: number, plan: number): number {
  const percent = Math.round((taken * 100) / plan);
  return taken < plan ? Math.min(99, percent) : percent;
}
