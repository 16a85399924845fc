// Downloads one item of the catalog, in blocks, into a temporary file beside its destination. What an earlier attempt
// left there is not fetched again. The file is left to the listener: nothing here renames or runs it. Core thread only.
//
// A power cut may leave holes in a file that was just written. So the last byte that has come is written only when all
// others are on the disk: a file that consists of whole blocks, or is complete, has no holes. Any other is good up to its
// last whole megabyte.
#pragma once

#include "TrUtils/files/UtilFile.h"
#include "netsvc/update/ResCatalog.h"

class DownloadListener {
public:
  virtual void OnProgress(const CatalogItem& item, uint32_t received) = 0;
  // Exactly one of these two is called, after the session has ended.
  virtual void OnDownloaded(const CatalogItem& item, std::u16string_view temporaryPath) = 0;
  virtual void OnDownloadFailed(const CatalogItem& item, ErrorClass error) = 0;

protected:
  ~DownloadListener() = default;
};

class RscUploader final : public SrvProtRequestSession {
public:
  // The download asks for blocks of this size.
  static constexpr uint32_t kBlockSize = 32767;
  // After each so many bytes, about a megabyte, all that has come is put on the disk.
  static constexpr uint32_t kSyncedSize = 32 * kBlockSize;

  // The temporary file's name. It tells the edition, so that another one is never taken for the beginning of this one.
  static std::u16string TemporaryName(const CatalogItem& item);

  RscUploader(DownloadListener& listener, SrvProtRequest request, CatalogItem item, std::u16string_view folder);
  ~RscUploader() override { (void)CloseFile(); }

private:
  bool CanStart() override;
  void Step(int action) override;
  void OnLinkError(int action, LinkOperation operation, LinkError error) override;
  void OnFailed(ErrorClass error) override;
  void SendRange();
  bool OpenFile();
  void WriteBlock();
  bool WriteLastByte();
  bool SyncFile();
  bool CloseFile();
  void Complete();

  DownloadListener& listener_;
  const CatalogItem item_;
  const std::u16string folder_;
  std::u16string temporaryPath_;
  UtilFile file_;
  uint32_t received_ = 0;
  std::optional<uint8_t> lastByte_;  // The file lacks it.
};
