#include "core/TaskScheduler.h"

#include <algorithm>
#include <cassert>

#include "TrUtils/CoreThread.h"

void TaskScheduler::AddTask(Repeat repeat, uint32_t periodMs, Job* job, uint32_t firstDelayMs, double priority) {
  Insert(shared_, {.repeat = repeat, .periodMs = periodMs, .job = job, .priority = priority, .waitMs = firstDelayMs});
}

void TaskScheduler::AddTask2(Repeat repeat, uint32_t periodMs, Job* job, uint32_t firstDelayMs, double priority) {
  Insert(routeToShared_ ? shared_ : exclusive_,
         {.repeat = repeat, .periodMs = periodMs, .job = job, .priority = priority, .waitMs = firstDelayMs});
}

void TaskScheduler::AddTaskObject(Repeat repeat, Task* task, double priority) {
  Insert(shared_, {.repeat = repeat, .periodMs = task->GetPeriod(), .task = task, .priority = priority});
}

void TaskScheduler::AddTaskObject2(Repeat repeat, Task* task, double priority) {
  Insert(routeToShared_ ? shared_ : exclusive_,
         {.repeat = repeat, .periodMs = task->GetPeriod(), .task = task, .priority = priority});
}

void TaskScheduler::Insert(Entries& entries, const Entry& entry) {
  const auto lower = [&](const Entry& other) { return other.priority < entry.priority; };
  entries.insert(std::ranges::find_if(entries, lower), entry);
}

bool TaskScheduler::RemoveTask(const Task* task) {
  return Remove([task](const Entry& entry) { return entry.task == task; });
}

bool TaskScheduler::RemoveTask(const Job* job) {
  return Remove([job](const Entry& entry) { return entry.job == job; });
}

template <class Match>
bool TaskScheduler::Remove(Match match) {
  bool found = false;
  for (Entries* entries : {&shared_, &exclusive_}) {
    for (Entry& entry : *entries) {
      if (entry.removed || !match(entry)) continue;
      entry.removed = true;
      found = true;
    }
  }
  Sweep();
  return found;
}

void TaskScheduler::Sweep() {
  if (walks_ > 0) return;
  const auto removed = [](const Entry& entry) { return entry.removed; };
  shared_.remove_if(removed);
  exclusive_.remove_if(removed);
}

void TaskScheduler::Tick(uint32_t now) {
  assert(IsCoreThread());
  now_ = now;
  ++walks_;
  RunList(shared_, false);
  if (!FindRunningJob()) RunList(exclusive_, true);
  --walks_;
  Sweep();
}

bool TaskScheduler::IsDue(const Entry& entry) const {
  return (entry.task && entry.task->IsDueNow()) || now_ - entry.since > entry.waitMs;
}

void TaskScheduler::RunList(Entries& entries, bool oneOnly) {
  for (Entry& entry : entries) {
    if (entry.removed) continue;
    if (!entry.ticked) {
      entry.ticked = true;
      entry.since = now_;
      continue;
    }
    if (!IsDue(entry)) continue;
    entry.since = now_;
    entry.waitMs = entry.periodMs;
    if (entry.running) continue;
    if (entry.task) entry.job = entry.task->CreateJob();
    if (!entry.job) continue;
    entry.running = true;
    entry.job->owner_ = this;
    Launch(*entry.job);
    entry.job->Start();
    if (oneOnly) return;
  }
}

Job* TaskScheduler::FindRunningJob() const {
  for (const Entry& entry : exclusive_) {
    if (entry.running && !entry.removed) return entry.job;
  }
  return nullptr;
}

std::vector<Job*> TaskScheduler::GetRunningJobs() const {
  std::vector<Job*> jobs;
  for (const Entries* entries : {&shared_, &exclusive_}) {
    for (const Entry& entry : *entries) {
      if (entry.running && !entry.removed) jobs.push_back(entry.job);
    }
  }
  return jobs;
}

bool TaskScheduler::OnJobFinished(Job* job) {
  bool found = false;
  for (Entries* entries : {&shared_, &exclusive_}) {
    for (Entry& entry : *entries) {
      if (entry.removed || !entry.running || entry.job != job) continue;
      found = true;
      entry.running = false;
      entry.since = now_;
      if (entry.task) {
        entry.job = nullptr;  // it may go now, and another job take its address
        entry.waitMs = entry.periodMs = entry.task->GetPeriod();
      }
      entry.removed = entry.repeat == kOnce;
    }
  }
  Sweep();
  return found;
}
