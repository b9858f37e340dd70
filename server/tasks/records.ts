import { cityRecords } from "../ground/records";
import { seedTasks } from "./seed";

export interface Task {
  title: string;
  assignee: string;
  dueDate: string;
}

export const tasksOf = cityRecords<Task[]>(seedTasks);
