#include "netsvc/SrvProtRequest.h"

#include <cstring>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/wire/Digest.h"
#include "core/TrApp.h"

namespace {

constexpr size_t kMaxName = 39, kMaxText = 19, kMaxBlob = 254;
constexpr size_t kBodyUnit = 16;

// Writes the body of a request. The fields must be added in the order of their bits in the mask.
class BodyWriter {
public:
  BodyWriter() { stream_.WriteValue(mask_); }

  template <class T>
  void Add(const T& value) {
    mask_ |= 1u << bit_++;
    Put(value);
  }
  template <class T>
  void Add(const std::optional<T>& value) {
    if (value) return Add(*value);
    ++bit_;
  }

  // Empty when a field did not fit.
  std::vector<uint8_t> Finish() {
    if (!stream_.Good()) return {};
    std::vector<uint8_t> body = std::move(stream_.Bytes());
    std::memcpy(body.data(), &mask_, sizeof mask_);
    body.resize((body.size() + kBodyUnit - 1) / kBodyUnit * kBodyUnit);
    return body;
  }

private:
  template <class Unit>
  void PutCounted(const Unit* units, size_t count) {
    if (count > kMaxBlob) return stream_.Fail();
    stream_.WriteValue(static_cast<uint8_t>(count));
    if (count > 0) stream_.Write(units, count * sizeof(Unit));
  }
  void Put(const std::u16string& name) { PutCounted(name.data(), std::min(name.size(), kMaxName)); }
  void Put(const std::string& text) { PutCounted(text.data(), std::min(text.size(), kMaxText)); }
  void Put(const std::vector<uint8_t>& blob) { PutCounted(blob.data(), blob.size()); }
  template <class Number>
  void Put(const Number& number) {
    stream_.WriteValue(number);
  }

  MemoryByteStream stream_;
  uint32_t mask_ = 0;
  int bit_ = 0;
};

}  // namespace

std::vector<uint8_t> SrvProtRequest::Encode() const {
  BodyWriter writer;
  const auto add = [&](const auto&... fields) { (writer.Add(fields), ...); };
  add(login, password, service, text1, blob1, parameterA, time, text2, parameterB, shortA, shortB, parameterC, blob2);
  std::vector<uint8_t> body = writer.Finish();
  if (body.empty()) return {};

  // The servers take the length of what the digest covers from a single byte.
  const uint32_t digest = DigestCrc32(std::span(body).first(body.size() % 256));
  ScrambleBuffer(digest, body);
  MemoryByteStream frame;
  frame.WriteValue(static_cast<uint8_t>(body.size() / kBodyUnit));
  frame.WriteValue(digest);
  frame.Write(body.data(), body.size());
  return std::move(frame.Bytes());
}

SrvProtRequest UsersRequest() {
  SrvProtRequest request;
  GetApp().FillRequestHeader(request);
  return request;
}

void SrvProtRequestSession::SendRequest() {
  Log(FormatWide(u"user: L\"%s\" T\"0x%x\"", request_.login.substr(0, kMaxName), request_.service));
  const std::vector<uint8_t> frame = request_.Encode();
  if (frame.empty()) return Fail(u"unable to encode request", -1);
  Send(kSendRequest, frame);
}
