// Tells whether the caller may use what is "core thread only": assert(IsCoreThread()).
//
// While no core runs, as before the start-up and in unit tests, every thread may. Any thread may ask.
#pragma once

// True on the core thread, and on every thread while no core runs or the core is parked.
bool IsCoreThread();

// Makes the calling thread the core thread for the life of the object. Only one exists at a time.
class CoreThreadClaim {
public:
  CoreThreadClaim();
  ~CoreThreadClaim();
  CoreThreadClaim(const CoreThreadClaim&) = delete;
  CoreThreadClaim& operator=(const CoreThreadClaim&) = delete;
};

// The core thread holds one of these while it is blocked and lets another thread use its data, as tests of the whole
// program do. Synchronising the two threads is up to them.
class CoreThreadParked {
public:
  CoreThreadParked();
  ~CoreThreadParked();
  CoreThreadParked(const CoreThreadParked&) = delete;
  CoreThreadParked& operator=(const CoreThreadParked&) = delete;
};
