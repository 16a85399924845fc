// Keeps exceptions inside the route manager: a route that can't be made must not end the program. Core thread only.
#pragma once

#include <cstdint>
#include <exception>
#include <string>

class CatchAll {
public:
  // Runs the operation. After an exception its effects so far stay, and the answer is false, zero or empty.
  template <class Operation>
  auto Run(const char* name, Operation operation) -> decltype(operation()) {
    try {
      return operation();
    } catch (const std::exception&) {
      LogException(name);
      return decltype(operation())();
    }
  }

  // Names the last operation that failed and counts all of them; empty as long as none did.
  std::u16string GetBanner() const;

private:
  void LogException(const char* name);

  const char* last_ = nullptr;
  uint32_t count_ = 0;
};
