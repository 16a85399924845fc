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
  virtual MapsDocument* GetMapsDocument() = 0;
  virtual TrResCatalog* GetResCatalog() = 0;
  virtual HistoryLogger* GetHistoryLogger() = 0;
  virtual TaskScheduler* GetTaskScheduler() = 0;  // of the network services and periodic jobs

  // Commands are the action words of the skin. True when the menu that gave one is to close.
  virtual bool ExecuteCommand(TrDialog* owner, std::u16string_view command, std::u16string* next) = 0;

  // Keys that stand for a command.
  virtual bool LoadHotKeys() = 0;
  virtual bool SaveHotKeys() = 0;
  virtual bool OnHotKey(int key) = 0;  // whether it was one

  // How much of the time is over in which a message waits for its answer, in a box or over the map.
  virtual int GetWaitProgress() const = 0;  // percent, drawn by the skin's cell "ProgressBar"
  virtual void SetWaitProgress(int) = 0;

  // The program's life.
  virtual void OnTimer() = 0;       // at each tick on the map
  virtual void OnModalTimer() = 0;  // and under every other screen
  virtual bool AskExitProgram(bool ask) = 0;
  virtual void OnExitPressed() = 0;  // the button went down: a long press exits without a question
  virtual bool IsExitRequested() const = 0;
  virtual void SetExitRequested() = 0;
  virtual std::u16string GetExitMessage() const = 0;
  virtual void SetExitMessage(std::u16string_view) = 0;
};
