// A plain file whose members are ranges of it, stored as they are or packed: the binary charts.
#pragma once

#include "TrUtils/files/ChartSource.h"

class RangeFileSource final : public ChartSource {
public:
  bool Open(std::u16string_view path) override { return file_.OpenRead(path); }
  void Close() override { (void)file_.Close(); }  // The file was only read, so nothing can be lost.
  const std::u16string& GetPath() const override { return file_.Path(); }
  std::unique_ptr<jStream> OpenStream(const SourceMember& member) override;

private:
  UtilFile file_;
};
