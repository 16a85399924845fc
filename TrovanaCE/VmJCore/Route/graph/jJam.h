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

  // Returns nothing when this layer has no speed for the state; the next layer or the road cache then has it.
  virtual std::optional<uint32_t> SpeedKmh(uint32_t state) const = 0;
  // Appends the speeds that were set for the state.
  virtual void AddSpeeds(uint32_t state, std::vector<JamSpeed>& speeds) const = 0;
  virtual bool IsAvailable() const = 0;
  virtual size_t GetDataSize() const = 0;

  virtual void SetSpeed(uint32_t state, JamSpeed speed) = 0;
  // Completes the layer. Call it after the last speed has been set.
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
  // This flag is stored with a speed in the arrays and marks it as set. A link's speed then includes the turn.
  static constexpr uint8_t kSet = 0x80;

  // The layer starts with the speeds of the road cache, or with those of another layer of the same graph.
  jJamDense(const jNdxGraph& graph, const jNdxCache& cache);
  jJamDense(const jNdxGraph& graph, const jJamDense& base);

  std::span<const uint8_t> States() const { return states_; }
  std::span<const uint8_t> Links() const { return links_; }

  std::optional<uint32_t> SpeedKmh(uint32_t state) const override;
  void AddSpeeds(uint32_t state, std::vector<JamSpeed>& speeds) const override;
  bool IsAvailable() const override { return true; }
  size_t GetDataSize() const override { return states_.size() + links_.size(); }
  void SetSpeed(uint32_t state, JamSpeed speed) override;
  // Takes one byte for each link, including its kSet flag. Bytes without a speed are skipped.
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

  // A table of usual speeds serves path searches only and reports them to no other caller.
  enum Use { kTraffic, kUsual };
  jJamTable(const jNdxGraph& graph, Use use) : jJamLayer(graph), graph_(graph), use_(use) {}

  std::span<const Entry> Entries() const { return entries_; }
  // Returns the entries of a state. The entry without a target comes first.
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
