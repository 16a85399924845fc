// Collects the car's passages and uploads them every half minute. A passage leaves the list only when it has been sent;
// the newest 512 of those that wait outlast the program in ta.bin. Core thread only.
#pragma once

#include "TrUtils/files/UserFile.h"
#include "VmJCore/Route/traffic/TariRecord.h"
#include "netsvc/SrvProtSession.h"

class TariRecordList final : private Task {
public:
  // Both must outlive it, because its destructor collects the last passages.
  TariRecordList(TariDataSource& source, SrvProtProcessManager& manager);
  ~TariRecordList() override;

private:
  class Session;

  Job* CreateJob() override;
  uint32_t GetPeriod() override { return 30'000; }
  bool IsDueNow() override;
  std::string GetTaskName() override { return "TARI"; }
  void Collect();
  void Clear();
  void Load();
  void Save();

  TariDataSource& source_;
  SrvProtProcessManager& manager_;
  std::vector<TariRecord> records_;
  std::u16string login_;  // of whoever drove them
  UserFile file_;
  SessionHandle session_;
};
