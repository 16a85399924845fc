#include "netsvc/update/ResCatalog.h"

#include "TrUtils/files/ByteStream.h"

namespace {

constexpr ServiceInfo kCatalog{.role = "catalog", .usualPort = 1991, .tag = "RSC1", .logName = "RscCtlg"};
using Tag = std::array<char, 4>;
constexpr Tag kStreamTag = {'T', 'r', 'R', 'D'};

template <class Number>
void ReadField(ByteStream& stream, Number& number) {
  stream.ReadValue(number);
}

void ReadField(ByteStream& stream, std::u16string& text) { stream.ReadText(text); }

void ReadField(ByteStream& stream, std::string& text) {
  uint32_t count = 0;
  if (!stream.ReadCount(count, 1)) return;
  text.resize(count);
  stream.Read(text.data(), count);
}

bool ReadItem(ByteStream& stream, CatalogItem& item) {
  const auto read = [&](auto&... fields) { (ReadField(stream, fields), ...); };
  read(item.kind, item.field2, item.mapId, item.resourceId, item.number, item.text1, item.title, item.fileName,
       item.fileSize, item.version, item.subversion, item.number1, item.number2, item.field14, item.text2, item.flag1,
       item.field17, item.flag2, item.flag3, item.flag4, item.text3);
  return stream.Good();
}

}  // namespace

std::unique_ptr<SrvProtSession> ResCatalog::CreateSession(DataRequestClient& client, SrvProtRequest request,
                                                          CatalogQuery query) {
  request.parameterA = query.kind | uint32_t{query.selector} << 16;
  request.parameterB = query.parameter;
  return std::make_unique<DataRequestSession>(client, std::move(request), kCatalog);
}

bool ResCatalog::ReadStream(ByteStream& stream, std::vector<CatalogItem>& items) {
  const Tag tag = stream.Get<Tag>();
  stream.Get<uint16_t>();
  if (!stream.Good() || tag != kStreamTag) return false;
  items.clear();
  for (uint32_t left = stream.Get<uint32_t>(); left > 0; --left) {
    CatalogItem item;
    if (!ReadItem(stream, item)) break;
    items.push_back(std::move(item));
  }
  return stream.Good();
}
