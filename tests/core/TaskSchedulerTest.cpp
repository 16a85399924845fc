#include "core/TaskScheduler.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

struct TestJob : Job {
  explicit TestJob(std::function<void(TestJob&)> run = {}) : run(std::move(run)) {}
  void Start() override {
    ++starts;
    if (run) run(*this);
  }
  void Finish() { Owner()->OnJobFinished(this); }

  std::function<void(TestJob&)> run;
  int starts = 0;
};

void FinishAtOnce(TestJob& job) { job.Finish(); }

struct TestTask : Task {
  Job* CreateJob() override { return job; }
  uint32_t GetPeriod() override { return period; }
  bool IsDueNow() override { return urgent; }

  TestJob* job = nullptr;
  uint32_t period = 1000;
  bool urgent = false;
};

// Ticks every 100 ms, as the core does.
struct SchedulerTest : testing::Test {
  void RunUntil(uint32_t end) {
    for (; now < end; now += 100) scheduler.Tick(now);
  }
  TaskScheduler scheduler;
  uint32_t now = 1000;
};

}  // namespace

TEST_F(SchedulerTest, APeriodicJobWaitsItsDelayThenItsPeriodFromTheLastEnd) {
  TestJob job;
  scheduler.AddTask(TaskScheduler::kRepeat, 2000, &job, 5000);
  RunUntil(6000);
  EXPECT_EQ(job.starts, 0);
  RunUntil(6200);
  EXPECT_EQ(job.starts, 1);
  RunUntil(20000);
  EXPECT_EQ(job.starts, 1) << "still running";
  job.Finish();
  RunUntil(21900);
  EXPECT_EQ(job.starts, 1);
  RunUntil(22100);
  EXPECT_EQ(job.starts, 2);
}

TEST_F(SchedulerTest, ExclusiveJobsFollowEachOtherByPriority) {
  std::string order;
  TestJob low([&](TestJob&) { order += "low "; }), high([&](TestJob&) { order += "high "; });
  TestJob shared([&](TestJob&) { order += "shared "; });
  scheduler.AddJob(&low, 1);
  scheduler.AddJob(&high, 2);
  scheduler.AddTask(TaskScheduler::kOnce, 0, &shared);
  RunUntil(2000);
  EXPECT_EQ(order, "shared high ");
  EXPECT_EQ(scheduler.FindRunningJob(), &high);
  high.Finish();
  RunUntil(3000);
  EXPECT_EQ(order, "shared high low ");
  low.Finish();
  EXPECT_FALSE(scheduler.RemoveTask(&low)) << "one-shot entries go with their job";
  RunUntil(4000);
  EXPECT_EQ(order, "shared high low ");
}

TEST_F(SchedulerTest, JobsMayChangeTheSchedulerWhileTheyStart) {
  TestJob added(FinishAtOnce), removed(FinishAtOnce);
  TestJob busy([&](TestJob& job) {
    scheduler.AddTask(TaskScheduler::kOnce, 0, &added);
    scheduler.RemoveTask(&removed);
    job.Finish();
    scheduler.RemoveTask(&job);
    scheduler.Tick(now + 1);  // as a dialog's loop does that the job opens
    scheduler.Tick(now + 2);
  });
  scheduler.AddTask(TaskScheduler::kRepeat, 100, &busy, 0, 1);
  scheduler.AddTask(TaskScheduler::kRepeat, 100, &removed);
  RunUntil(3000);
  EXPECT_EQ(busy.starts, 1);
  EXPECT_EQ(removed.starts, 0);
  EXPECT_EQ(added.starts, 1);
}

TEST_F(SchedulerTest, ATaskObjectIsAskedForEachJobAndMayHurry) {
  TestJob job(FinishAtOnce);
  TestTask task;
  scheduler.SetRouteToShared(true);
  scheduler.AddTaskObject2(TaskScheduler::kRepeat, &task);
  RunUntil(2500);
  EXPECT_EQ(job.starts, 0);
  task.job = &job;
  task.period = 5000;
  RunUntil(3500);
  EXPECT_EQ(job.starts, 1);
  RunUntil(5000);
  EXPECT_EQ(job.starts, 1) << "the new period holds";
  task.urgent = true;
  RunUntil(5200);
  EXPECT_EQ(job.starts, 3);
  EXPECT_TRUE(scheduler.RemoveTask(&task));
  RunUntil(9000);
  EXPECT_EQ(job.starts, 3);
}
