#include "support/ScriptedNetwork.h"

class ScriptedNetwork::Link final : public SrvProtLink {
public:
  Link(ScriptedNetwork& network, SrvProtSessionEvents& events) : network_(network), events_(events) {}
  ~Link() override { Close(); }

  LinkError Open() override { return Begin(LinkOperation::kOpen); }
  LinkError Connect(const std::string&, uint32_t) override {
    network_.sent.clear();
    return Begin(LinkOperation::kConnect);
  }
  LinkError Send(std::span<const uint8_t> bytes) override {
    network_.sent.insert(network_.sent.end(), bytes.begin(), bytes.end());
    return Begin(LinkOperation::kSend);
  }
  LinkError Receive(uint32_t count) override {
    count_ = count;
    return Begin(LinkOperation::kReceive);
  }
  void Close() override { std::erase(network_.waiting_, this); }

  void Complete() {
    Close();
    if (operation_ != LinkOperation::kReceive) return events_.OnCompleted(operation_, LinkError::kNone, {});
    const std::span<const uint8_t> rest = std::span(network_.reply).subspan(taken_);
    if (count_ > rest.size()) return events_.OnCompleted(operation_, LinkError::kReceiveFailed, {});
    taken_ += count_;
    events_.OnCompleted(operation_, LinkError::kNone, {rest.begin(), rest.begin() + count_});
  }

private:
  LinkError Begin(LinkOperation operation) {
    operation_ = operation;
    network_.waiting_.push_back(this);
    return LinkError::kNone;
  }

  ScriptedNetwork& network_;
  SrvProtSessionEvents& events_;
  LinkOperation operation_ = LinkOperation::kNone;
  uint32_t count_ = 0;
  size_t taken_ = 0;
};

LinkFactory ScriptedNetwork::Factory() {
  return [this](SrvProtSessionEvents& events) { return std::make_unique<Link>(*this, events); };
}

void ScriptedNetwork::Run() {
  while (!waiting_.empty()) waiting_.front()->Complete();
}
