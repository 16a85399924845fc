#include "TrUtils/DynArray.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

template <class T>
std::vector<T> Content(const DynArray<T>& array) {
  return {array.begin(), array.end()};
}

}  // namespace

TEST(DynArray, InsertsAndRemovesAnywhereAlsoFromItself) {
  DynArray<int> array(4);
  const int start[] = {1, 2, 3, 4};
  array.Append(start);
  array.Insert(1, 2, &array[2]);  // moves and grows what it copies from
  EXPECT_EQ(Content(array), (std::vector{1, 3, 4, 2, 3, 4}));
  array.Insert(array.Count(), 1);
  EXPECT_EQ(array.Insert(array.Count() + 1, 1), nullptr);
  array.RemoveRange(1, 3);
  EXPECT_EQ(Content(array), (std::vector{1, 3, 4, 0}));
  array.RemoveRange(2, 100);
  array.SetAt(4, 9);
  EXPECT_EQ(Content(array), (std::vector{1, 3, 0, 0, 9}));
  for (int i = 0; i < 1000; ++i) array.Push(array[1]);
  EXPECT_EQ(array.Count(), 1005u);
  EXPECT_EQ(array[1004], 3);
  EXPECT_EQ(*array.SetAt(1000000, array[4]), 9);
}

TEST(DynArray, ViewsNeverChangeWhatTheyLookAt) {
  const std::vector<int> before = {1, 2, 3};
  std::vector<int> memory = before;
  DynArray<int> view;
  view.AttachExternal(memory.data(), 3);
  view.Truncate(1);
  EXPECT_EQ(view.Push(7), nullptr);
  const DynArray<int> copy = view;
  EXPECT_EQ(Content(copy), std::vector{1});
  EXPECT_FALSE(copy.IsView());

  view.Reset();
  view.Push(8);  // an ordinary array now
  EXPECT_EQ(Content(view), std::vector{8});
  EXPECT_EQ(memory, before);
}
