// What a scrolling list shows: a number of rows, and for each an item that fills the row's cell.
//
// Sources are shared between a list and its owner. A source tells at most one listener of its changes, at once, from
// inside the operation that made them. Core thread only.
#pragma once

#include <memory>

class ListItemBase;

class ListSourceListener {
public:
  // The rows are gone or about to be replaced.
  virtual void Reset() = 0;
  // So many rows are worth loading, from the first one that the list doesn't have yet.
  virtual void RefreshVisible(int rows) = 0;
  virtual void RefreshRange(int firstRow, int rows) = 0;

protected:
  virtual ~ListSourceListener() = default;
};

class ListDataSource : public std::enable_shared_from_this<ListDataSource> {
public:
  ListDataSource() = default;
  virtual ~ListDataSource() = default;
  ListDataSource(const ListDataSource&) = delete;
  ListDataSource& operator=(const ListDataSource&) = delete;

  virtual int GetCount() const = 0;
  // Null when the source has no items of its own.
  virtual std::shared_ptr<ListItemBase> CreateItem(int /*row*/) { return nullptr; }
  virtual void Clear() {}
  // False when the row has no check mark that can be changed.
  virtual bool SetCheck(int /*index*/, bool /*value*/, bool /*toggle*/) { return false; }

  // The listener must be taken away, with null, before it is destroyed.
  void SetListener(ListSourceListener* listener) { listener_ = listener; }
  ListSourceListener* GetListener() const { return listener_; }

private:
  ListSourceListener* listener_ = nullptr;
};
