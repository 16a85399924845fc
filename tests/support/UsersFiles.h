// The files that hold what the user has made, as a table for the tests that let something happen to them.
#pragma once

#include <span>
#include <string>

struct UsersFile {
  using Mark = const std::u16string&;

  const char* name;                    // below the program's folder
  void (*put)(Mark);                   // Adds something of that name, and saves it as the program does.
  bool (*has)(Mark);                   // Asks the running program for it.
  void (*damage)(std::string& bytes);  // Spoils one line, that of kOldMark.
  bool isReadInLines = true;           // The damage then costs no more than the line.
};

// It and other marks never take each other's place.
inline const std::u16string kOldMark = u"old_mark";

std::span<const UsersFile> UsersFiles();
void PutEverywhere(UsersFile::Mark mark);
