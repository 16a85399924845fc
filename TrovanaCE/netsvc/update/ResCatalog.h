// The online catalog of what can be downloaded: maps, and packages such as voices. Core thread only.
#pragma once

#include "netsvc/DataRequestSession.h"

class ByteStream;

// The fields stand in the order of the wire. Those without a meaningful name are only carried along.
struct CatalogItem {
  enum Kind : uint32_t { kPackage = 3, kMap = 4 };

  uint32_t kind = 0;
  uint32_t field2 = 0;
  uint32_t mapId = 0;
  uint32_t resourceId = 0;  // A download asks for the item by this id.
  uint32_t number = 0;
  std::u16string text1;
  std::u16string title;
  std::u16string fileName;  // It comes from the server and has not been checked.
  uint32_t fileSize = 0;
  uint32_t version = 0;
  uint32_t subversion = 0;
  double number1 = 0;
  double number2 = 0;
  uint32_t field14 = 0;
  std::string text2;
  uint8_t flag1 = 0;
  uint32_t field17 = 0;
  uint8_t flag2 = 0;
  uint8_t flag3 = 0;
  uint8_t flag4 = 0;
  std::u16string text3;
};

// Which items are asked for.
struct CatalogQuery {
  uint16_t kind;
  uint16_t selector;
  uint32_t parameter;
};
constexpr CatalogQuery kMapsQuery{CatalogItem::kMap, 21, 0};
constexpr CatalogQuery kPackagesQuery{CatalogItem::kPackage, 0, 30066};

namespace ResCatalog {

// The client's data are a catalog stream.
std::unique_ptr<SrvProtSession> CreateSession(DataRequestClient& client, SrvProtRequest request, CatalogQuery query);

// False for another kind of data, and for a catalog that was cut short; the items before the cut are delivered.
bool ReadStream(ByteStream& stream, std::vector<CatalogItem>& items);

}  // namespace ResCatalog
