#include "VmJCore/Route/result/OptionalValues.h"

#include <gtest/gtest.h>

TEST(OptionalValues, OnlyWhatIsValidIsKept) {
  struct Case {
    void (*write)(ByteStream&, double);
    double value;
    bool isKept;
  };
  const Case cases[] = {{WriteCoordinate, 55.75, true},  {WriteCoordinate, kUnset, false},
                        {WriteCoordinate, 1081, false},  {WriteNonNegative, 0.0, true},
                        {WriteNonNegative, -0.5, false}, {WriteCost, 99999.0, true},
                        {WriteCost, 1e20, false},        {WriteCost, -1.0, false}};
  for (const Case& one : cases) {
    MemoryByteStream stream;
    one.write(stream, one.value);
    ASSERT_EQ(stream.Size(), 8u);
    stream.Seek(0);
    double value = 0;
    EXPECT_EQ(ReadOptionalDouble(stream, value), one.isKept) << one.value;
    EXPECT_EQ(value, one.isKept ? one.value : kUnset);
  }
}

TEST(OptionalValues, MapsOfARouteMatchOneByOne) {
  const jMapIdentity map{.mapId = 7, .version = 5, .subversion = 6};
  jMapIdentity stamped = map, changed = map;
  stamped.stamp = 9;
  changed.subversion = 7;
  EXPECT_TRUE(MapIdentitiesMatch({}, {}));
  EXPECT_TRUE(MapIdentitiesMatch({&map, 1}, {&stamped, 1}));
  EXPECT_FALSE(MapIdentitiesMatch({&map, 1}, {&changed, 1}));
  EXPECT_FALSE(MapIdentitiesMatch({&map, 1}, {}));
}
