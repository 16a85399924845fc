// The program as a whole: its shared objects, commands and keys, and its end.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class HistoryLogger;
class MapsDocument;
class TaskScheduler;
class TrDialog;
class TrResCatalog;

class ProgramOps {
public:
  virtual ~ProgramOps() = default;

  // Shared objects; null while they don't exist.
  virtual MapsDocument* GetMapsDocument() { return nullptr; }
  virtual TrResCatalog* GetResCatalog() { return nullptr; }
  virtual HistoryLogger* GetHistoryLogger() { return nullptr; }
  virtual TaskScheduler* GetTaskScheduler() { return nullptr; }  // of the network services and periodic jobs

  // Commands are the action words of the skin. True when the menu that gave one is to close.
  virtual bool ExecuteCommand(TrDialog* /*owner*/, std::u16string_view /*command*/, std::u16string* /*next*/) {
    return true;
  }

  // Keys that stand for a command.
  virtual bool LoadHotKeys() { return false; }
  virtual bool SaveHotKeys() { return false; }
  virtual bool OnHotKey(int /*key*/) { return false; }  // whether it was one

  // Work in the background, for which a message box waits.
  virtual bool IsWaitActive() const { return false; }  // for work in the background
  virtual void SetWaitActive(bool) {}
  virtual int GetWaitProgress() const { return 0; }  // percent, drawn by the box
  virtual void SetWaitProgress(int) {}

  // The program's life.
  virtual void OnTimer() {}
  virtual bool AskExitProgram(bool /*ask*/) { return true; }
  virtual void OnExitPressed() {}  // the button went down: a long press exits without a question
  virtual bool IsExitRequested() const { return false; }
  virtual void SetExitRequested() {}
  virtual std::u16string GetExitMessage() const { return {}; }
  virtual void SetExitMessage(std::u16string_view) {}
};
