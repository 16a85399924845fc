// Work that the core does now and then, on its own thread: a scheduler ticks, finds the tasks that are due and starts
// their jobs. A job may go on for long (a network session) and reports to its scheduler when it has ended; until then
// its entry isn't started again.
//
// Core thread only. The scheduler doesn't own jobs and tasks: their owners remove them before destroying them. A
// starting job may safely add, remove or finish entries, and even tick the scheduler.
#pragma once

#include <cstdint>
#include <list>
#include <string>
#include <vector>

class TaskScheduler;

class Job {
public:
  virtual ~Job() = default;
  // Begins, or does the whole of, one run. Ends with Owner()->OnJobFinished(this), now or later.
  virtual void Start() = 0;
  virtual void Abort() {}
  virtual uint32_t IdleMs() { return 0; }
  virtual std::string GetName() { return {}; }

  TaskScheduler* Owner() const { return owner_; }

private:
  friend class TaskScheduler;
  TaskScheduler* owner_ = nullptr;  // whoever started it last
};

// Makes a job whenever one is due.
class Task {
public:
  virtual ~Task() = default;
  virtual Job* CreateJob() = 0;      // null: nothing to do this time
  virtual uint32_t GetPeriod() = 0;  // in ms; asked when the task is added and after each run
  virtual bool IsDueNow() { return false; }
  virtual std::string GetTaskName() { return {}; }
};

class TaskScheduler {
public:
  enum Repeat { kOnce, kRepeat };

  TaskScheduler() = default;
  virtual ~TaskScheduler() = default;
  TaskScheduler(const TaskScheduler&) = delete;
  TaskScheduler& operator=(const TaskScheduler&) = delete;

  // Starts what is due. The first tick after an entry was added only starts its clock.
  void Tick(uint32_t now);

  // Higher priorities start first. The functions come in pairs: entries added by the first run concurrently, and
  // entries added by the second run one at a time.
  void AddTask(Repeat repeat, uint32_t periodMs, Job* job, uint32_t firstDelayMs = 0, double priority = 0);
  void AddTask2(Repeat repeat, uint32_t periodMs, Job* job, uint32_t firstDelayMs = 0, double priority = 0);
  void AddTaskObject(Repeat repeat, Task* task, double priority = 0);
  void AddTaskObject2(Repeat repeat, Task* task, double priority = 0);
  void AddJob(Job* job, double priority = 0) { AddTask2(kOnce, 0, job, 0, priority); }
  // Makes all entries that are added from now on run concurrently, whichever function adds them.
  void SetRouteToShared(bool on) { routeToShared_ = on; }

  // Returns false when the entry wasn't there. A running job goes on, but the scheduler no longer waits for it.
  bool RemoveTask(const Task* task);
  bool RemoveTask(const Job* job);

  // Returns the running job among those that run one at a time, or null.
  Job* FindRunningJob() const;
  // Returns all running jobs.
  std::vector<Job*> GetRunningJobs() const;
  // A job reports its end. False for a job that wasn't running.
  virtual bool OnJobFinished(Job* job);

protected:
  // Called just before a job starts.
  virtual void Launch(Job&) {}

private:
  struct Entry {
    Repeat repeat = kOnce;
    uint32_t periodMs = 0;
    Task* task = nullptr;
    Job* job = nullptr;
    double priority = 0;
    uint32_t waitMs = 0;  // from `since` to the next run: the first delay, then the period
    uint32_t since = 0;
    bool ticked = false;
    bool running = false;
    bool removed = false;  // goes when no walk is under way
  };
  using Entries = std::list<Entry>;

  static void Insert(Entries& entries, const Entry& entry);
  void RunList(Entries& entries, bool oneOnly);
  bool IsDue(const Entry& entry) const;
  template <class Match>
  bool Remove(Match match);
  void Sweep();

  Entries shared_;
  Entries exclusive_;
  uint32_t now_ = 0;
  int walks_ = 0;
  bool routeToShared_ = false;
};
