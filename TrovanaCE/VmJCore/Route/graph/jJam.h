// Speeds that hold for a while: the traffic of the moment, or what is usual at this time. A chart's router keeps a layer
// of each and makes it anew when the speeds change.
//
// A layer is dense, with a speed for every state and link of the graph, or a table of the few that are known. Searches
// read their arrays; all others ask both in the same way. Speeds are km/h, 0 for a closed road. A speed with a target
// holds for those who drive on there. A layer belongs to the graph that it was made for. Core thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

class jNdxCache;
class jNdxGraph;

struct JamSpeed {
  uint32_t speedKmh = 0;
  uint32_t target = 0;  // state; 0 for any
};

class jJamLayer {
public:
  static constexpr uint32_t kNoSpeed = 127;

  virtual ~jJamLayer() = default;

  // Empty: the next layer, or at last the road cache, knows the speed.
  virtual std::optional<uint32_t> SpeedKmh(uint32_t state) const = 0;
  // What was set for the state is appended.
  virtual void AddSpeeds(uint32_t state, std::vector<JamSpeed>& speeds) const = 0;
  virtual bool IsAvailable() const = 0;
  virtual size_t GetDataSize() const = 0;

  virtual void SetSpeed(uint32_t state, JamSpeed speed) = 0;
  // After the last speed.
  virtual void Finish() {}

  // False for a state that is driven as the road cache says, which most are. Searches ask this before anything else.
  bool HasSpeedFor(uint32_t state) const { return (hasSpeed_[state / 64] >> state % 64 & 1) != 0; }

protected:
  explicit jJamLayer(const jNdxGraph& graph);
  void NoteSpeedFor(uint32_t state) { hasSpeed_[state / 64] |= uint64_t{1} << state % 64; }

private:
  std::vector<uint64_t> hasSpeed_;  // a bit for each state
};

class jJamDense final : public jJamLayer {
public:
  // Beside the speed in the arrays: it was set. On a link it includes the turn.
  static constexpr uint8_t kSet = 0x80;

  // Begins with the speeds of the road cache, or of another layer of the same graph.
  jJamDense(const jNdxGraph& graph, const jNdxCache& cache);
  jJamDense(const jNdxGraph& graph, const jJamDense& base);

  std::span<const uint8_t> States() const { return states_; }
  std::span<const uint8_t> Links() const { return links_; }

  std::optional<uint32_t> SpeedKmh(uint32_t state) const override;
  void AddSpeeds(uint32_t state, std::vector<JamSpeed>& speeds) const override;
  bool IsAvailable() const override { return true; }
  size_t GetDataSize() const override { return states_.size() + links_.size(); }
  void SetSpeed(uint32_t state, JamSpeed speed) override;
  // A byte for each link, which is taken with its kSet unless it has no speed.
  void TakeLinkSpeeds(std::span<const uint8_t> speeds);

private:
  void SetStateSpeed(uint32_t state, uint8_t speed);

  const jNdxGraph& graph_;
  std::vector<uint8_t> states_;
  std::vector<uint8_t> links_;
  std::vector<bool> changed_;  // states with speeds that were set here, not in the base
};

class jJamTable final : public jJamLayer {
public:
  struct Entry {
    uint32_t state = 0;
    uint32_t word = 0;  // target, speed << 24, kSet

    static constexpr uint32_t kSet = 1u << 31;  // as jJamDense's
    uint32_t Target() const { return word & 0xFFFFFF; }
    uint32_t SpeedKmh() const { return word >> 24 & 127; }
  };

  // One of usual speeds serves searches only: nobody else is told of them.
  enum Use { kTraffic, kUsual };
  jJamTable(const jNdxGraph& graph, Use use) : jJamLayer(graph), graph_(graph), use_(use) {}

  std::span<const Entry> Entries() const { return entries_; }
  // Those of a state, the one without a target first.
  std::span<const Entry> EntriesOf(uint32_t state) const;

  std::optional<uint32_t> SpeedKmh(uint32_t state) const override;
  void AddSpeeds(uint32_t state, std::vector<JamSpeed>& speeds) const override;
  bool IsAvailable() const override { return finished_ && !entries_.empty(); }
  size_t GetDataSize() const override { return entries_.size() * sizeof(Entry); }
  void SetSpeed(uint32_t state, JamSpeed speed) override;
  void Finish() override;

private:
  const jNdxGraph& graph_;
  const Use use_;
  bool finished_ = false;
  std::vector<Entry> entries_;
};
