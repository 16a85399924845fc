// Lets another program steer the map: place the camera, set or delete the route, ask for a route's totals, show or hide the
// window. Its commands come as a block of records (core/Script.h); answers go to the work space's exchange sink.
//
// A block comes from another program, so all of its lengths and values are checked. Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

class TrNaviView;
class WorkSpace;

class TrAppExchange {
public:
  TrAppExchange(TrNaviView& view, WorkSpace& workSpace);

  // Carries the records out in order. A block in which one of them is cut off changes nothing; a record that is too short
  // for its type, or of an unknown one, is passed over.
  void ProcessRecords(std::span<const uint8_t> block);
  // Hands the screen to the partner program if AppExchange.xml asks for that, at most once. True when it did.
  bool CheckActivateApp();

private:
  using Record = std::span<const uint8_t>;

  void SetView(Record record);
  void AnswerRouteQuery(Record record, std::vector<uint8_t>& replies);
  void SetRoute(Record record);
  void DeleteRoute();
  void Show(bool shown);
  void Send(std::vector<uint8_t> records);

  TrNaviView& view_;
  WorkSpace& workSpace_;
  bool activateApp_ = false;
};
