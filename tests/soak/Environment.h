// The long runs take their seeds and lengths from the environment.
#pragma once

#include <cstdlib>

inline int FromEnvironment(const char* name, int byDefault) {
  const char* value = std::getenv(name);
  return value ? std::atoi(value) : byDefault;
}
