// What the program did online, a line for each step, in History.txt beside the program; about the last 64 KB are kept.
//
// Any thread may write. Lines appear only while the logger has a session open; sessions nest. A line that can't be
// written is lost.
#pragma once

#include <string>
#include <string_view>

class HistoryLogger {
public:
  // With `withNames`, each line carries the caller's name.
  explicit HistoryLogger(bool withNames);

  // False when the file can't be written.
  bool BeginSession(std::u16string_view session);
  void EndSession();
  // Logs the outcome of a step by its error class, and returns true when that is 0.
  bool Report(std::u16string_view name, std::u16string_view text, int number, int errorClass);

private:
  bool Write(std::u16string_view name, std::u16string_view text);

  const bool withNames_;
  int sessions_ = 0;
};

// The text of a network session's error class, such as "net error".
std::string ErrorClassText(int errorClass);
