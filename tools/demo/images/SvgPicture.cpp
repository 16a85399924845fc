#include "images/SvgPicture.h"

#include <librsvg/rsvg.h>

#include <algorithm>
#include <stdexcept>

namespace {

cairo_surface_t* Surface(const std::shared_ptr<void>& surface) { return static_cast<cairo_surface_t*>(surface.get()); }

void Put(std::string& out, uint32_t value, int bytes) {
  for (int i = 0; i < bytes; ++i) out += static_cast<char>(value >> (8 * i));
}

// Returns a BMP file: the header, the channel masks or a grey palette, and the rows from the top down.
std::string Bmp(int width, int height, int bits, const std::string& rows) {
  const uint32_t extra = bits == 8 ? 4 * 256 : bits == 16 ? 12 : 0;
  const uint32_t offset = 54 + extra;
  std::string bmp = "BM";
  Put(bmp, offset + static_cast<uint32_t>(rows.size()), 4);
  Put(bmp, 0, 4);
  Put(bmp, offset, 4);
  Put(bmp, 40, 4);
  Put(bmp, static_cast<uint32_t>(width), 4);
  Put(bmp, static_cast<uint32_t>(-height), 4);
  Put(bmp, 1, 2);
  Put(bmp, static_cast<uint32_t>(bits), 2);
  Put(bmp, bits == 16 ? 3 : 0, 4);
  Put(bmp, static_cast<uint32_t>(rows.size()), 4);
  bmp.append(16, '\0');
  if (bits == 16) {
    for (const uint32_t mask : {0xF800, 0x07E0, 0x001F}) Put(bmp, mask, 4);
  }
  for (uint32_t grey = 0; bits == 8 && grey < 256; ++grey) Put(bmp, grey * 0x010101, 4);
  return bmp + rows;
}

}  // namespace

SvgPicture::SvgPicture(int width, int height)
    : width_(width),
      height_(height),
      surface_(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height),
               [](void* surface) { cairo_surface_destroy(static_cast<cairo_surface_t*>(surface)); }) {}

void SvgPicture::Paint(std::string_view svg, uint32_t color) {
  char css[32];
  const int length = std::snprintf(css, sizeof(css), "svg{color:#%06X}", color);
  GError* error = nullptr;
  const std::unique_ptr<RsvgHandle, void (*)(void*)> document(
      rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(svg.data()), svg.size(), &error), g_object_unref);
  const std::unique_ptr<cairo_t, void (*)(cairo_t*)> pen(cairo_create(Surface(surface_)), cairo_destroy);
  const RsvgRectangle whole{0, 0, static_cast<double>(width_), static_cast<double>(height_)};
  if (!document || !rsvg_handle_set_stylesheet(document.get(), reinterpret_cast<const guint8*>(css), length, &error) ||
      !rsvg_handle_render_document(document.get(), pen.get(), &whole, &error)) {
    throw std::runtime_error(std::string("Can't draw ") + std::string(svg.substr(0, 200)) + ": " + error->message);
  }
  cairo_surface_flush(Surface(surface_));
}

SvgPicture::Channels SvgPicture::At(int x, int y) const {
  const unsigned char* row = cairo_image_surface_get_data(Surface(surface_)) +
                             static_cast<ptrdiff_t>(y) * cairo_image_surface_get_stride(Surface(surface_));
  const uint32_t pixel = reinterpret_cast<const uint32_t*>(row)[x];
  const int alpha = static_cast<int>(pixel >> 24);
  if (alpha == 0) return {};
  const auto plain = [=](int shift) {  // The surface holds premultiplied colours.
    return std::min(255, (static_cast<int>(pixel >> shift & 255) * 255 + alpha / 2) / alpha);
  };
  return {plain(16), plain(8), plain(0), alpha};
}

template <class Put>
std::string SvgPicture::Rows(int bits, Put put) const {
  std::string rows;
  for (int y = 0; y < height_; ++y) {
    for (int x = 0; x < width_; ++x) put(rows, x, y, At(x, y));
    rows.resize((rows.size() + 3) / 4 * 4);
  }
  return Bmp(width_, height_, bits, rows);
}

std::string SvgPicture::ColorBmp() const {
  return Rows(24, [](std::string& out, int, int, const Channels& c) {
    Put(out, static_cast<uint32_t>(c.red << 16 | c.green << 8 | c.blue), 3);
  });
}

std::string SvgPicture::MaskBmp() const {
  return Rows(8, [](std::string& out, int, int, const Channels& c) { out += static_cast<char>(c.alpha); });
}

std::string SvgPicture::SurfaceBmp(bool dither) const {
  return Rows(16, [dither](std::string& out, int x, int y, const Channels& c) {
    // Which of the two nearest shades a pixel takes follows a pattern of 4 x 4 thresholds.
    constexpr int kPattern[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
    const int threshold = dither ? kPattern[y & 3][x & 3] * 2 + 1 : 16;  // of 32
    const auto shade = [threshold](int value, int top) { return (value * top * 32 / 255 + threshold) / 32; };
    const int red = std::min(shade(c.red, 31), 31), green = std::min(shade(c.green, 63), 63);
    const int blue = std::min(shade(c.blue, 31), 31);
    Put(out, static_cast<uint32_t>(red << 11 | green << 5 | blue), 2);
  });
}
