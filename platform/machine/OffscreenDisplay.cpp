// The screen of a device without a display: a picture that is kept in a file.
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>

#include "platform/Files.h"
#include "platform/machine/DeviceRoot.h"
#include "platform/machine/Display.h"

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto kBetweenFiles = std::chrono::milliseconds(250);

void PutNumber(uint8_t* at, uint32_t value) {
  for (int i = 0; i < 4; ++i) at[i] = static_cast<uint8_t>(value >> (8 * i));
}

// Encodes the picture with 24 bits a pixel, which every viewer reads. Rows run from the bottom up, padded to whole
// words.
std::vector<uint8_t> EncodeBmp(const Picture& picture) {
  constexpr uint32_t kHeader = 54;
  const int width = picture.size.width, height = picture.size.height;
  const size_t row = (static_cast<size_t>(width) * 3 + 3) / 4 * 4;
  std::vector<uint8_t> file(kHeader + row * height);
  file[0] = 'B';
  file[1] = 'M';
  PutNumber(&file[2], static_cast<uint32_t>(file.size()));
  PutNumber(&file[10], kHeader);
  PutNumber(&file[14], 40);
  PutNumber(&file[18], static_cast<uint32_t>(width));
  PutNumber(&file[22], static_cast<uint32_t>(height));
  PutNumber(&file[26], 1 | 24 << 16);  // planes, bits a pixel
  for (int y = 0; y < height; ++y) {
    const uint16_t* from = &picture.pixels[static_cast<size_t>(y) * width];
    uint8_t* to = &file[kHeader + row * (height - 1 - y)];
    for (int x = 0; x < width; ++x, to += 3) {
      const int blue = from[x] & 0x1F, green = from[x] >> 5 & 0x3F, red = from[x] >> 11;
      to[0] = static_cast<uint8_t>(blue << 3 | blue >> 2);
      to[1] = static_cast<uint8_t>(green << 2 | green >> 4);
      to[2] = static_cast<uint8_t>(red << 3 | red >> 2);
    }
  }
  return file;
}

void SavePicture(const Picture& picture) {
  const std::vector<uint8_t> bytes = EncodeBmp(picture);
  File file(OpenFile(u"\\screen.tmp", "wb"));
  if (!file) return;
  const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file.get()) == bytes.size();
  // After a failure the previous picture stays until the next frame replaces it.
  if (std::fclose(file.release()) == 0 && written) (void)ReplaceFile(u"\\screen.tmp", u"\\screen.bmp");
}

class OffscreenDisplay : public Display {
public:
  explicit OffscreenDisplay(int mailbox) : mailbox_(mailbox), wake_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    Activate(1);
  }
  ~OffscreenDisplay() override {
    if (unsaved_) SavePicture(picture_);
  }

  void Wait(uint32_t ms, std::vector<Message>& input) override {
    if (input_.empty()) {
      pollfd sources[] = {{wake_.Get(), POLLIN, 0}, {mailbox_, POLLIN, 0}};
      poll(sources, 2, static_cast<int>(ms));
      eventfd_t ignored;
      eventfd_read(wake_.Get(), &ignored);
    }
    input.insert(input.end(), input_.begin(), input_.end());
    input_.clear();
    if (unsaved_ && Clock::now() >= nextFile_) {
      SavePicture(picture_);
      unsaved_ = false;
      nextFile_ = Clock::now() + kBetweenFiles;
    }
  }
  void Wake() override { eventfd_write(wake_.Get(), 1); }

  Size ClientSize() const override { return size_; }
  bool CanResize() const override { return true; }
  void Resize(Size size) override { size_ = size; }
  void Minimize() override { Activate(0); }
  void Restore() override {
    if (!active_) Activate(1);
  }
  void KeepAwake(bool) override {}

  void Show(const Picture& picture, PixelRect) override {
    picture_ = picture;
    unsaved_ = true;
  }
  void ShowPopup(const Picture&, int, int) override {}

private:
  void Activate(int state) {
    active_ = state != 0;
    input_.push_back({WM_ACTIVATE, state, 0});
  }

  const int mailbox_;
  const Descriptor wake_;
  Size size_ = ScreenSize();
  bool active_ = false;
  std::vector<Message> input_;
  Picture picture_;
  bool unsaved_ = false;
  Clock::time_point nextFile_;
};

}  // namespace

bool HasDisplay() {
  const auto isSet = [](const char* name) { return std::getenv(name) && *std::getenv(name); };
  return isSet("DISPLAY") || isSet("WAYLAND_DISPLAY");
}

std::unique_ptr<Display> OpenOffscreen(int mailbox) { return std::make_unique<OffscreenDisplay>(mailbox); }

}  // namespace platform
