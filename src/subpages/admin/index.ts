import type { Component } from 'vue'
import Dashboard from './dashboard/dashboard.vue'
import Home from './index.vue'
import TaskList from './task-list/task-list.vue'
import TaskStatus from './task-status/task-status.vue'

export default {
  index: Home,
  'dashboard/dashboard': Dashboard,
  'task-list/task-list': TaskList,
  'task-status/task-status': TaskStatus,
} satisfies Record<string, Component>
