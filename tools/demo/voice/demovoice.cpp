// demovoice OUTPUT_FOLDER: has espeak-ng speak the demo device's prompts, as en/default/turnleft.en.wav and so on.
//
// It uses nothing of the program, so that it runs again only when the prompts change; demo copies what it wrote.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <future>
#include <numbers>
#include <stdexcept>
#include <string>
#include <vector>

#include "Prompts.h"

namespace {

using Samples = std::vector<int16_t>;
constexpr int kRate = 22050;

struct WaveHeader {
  char riff[4] = {'R', 'I', 'F', 'F'};
  uint32_t size = 0;
  char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
  uint32_t formatSize = 16;
  uint16_t format = 1, channels = 1;
  uint32_t rate = kRate, bytesPerSecond = 2 * kRate;
  uint16_t block = 2, bits = 16;
  char data[4] = {'d', 'a', 't', 'a'};
  uint32_t dataSize = 0;
};
static_assert(sizeof(WaveHeader) == 44);

struct Language {
  std::string name;
  const char* voice;
  const char* Prompt::*text;

  std::string PathOf(const std::string& word) const { return name + "/default/" + word + "." + name + ".wav"; }
};

Samples ReadWave(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  WaveHeader header;
  file.read(reinterpret_cast<char*>(&header), sizeof header);
  if (!file || header.rate != kRate || header.block != 2) throw std::runtime_error("Unexpected sound in " + path);
  Samples samples((std::filesystem::file_size(path) - sizeof header) / 2);
  file.read(reinterpret_cast<char*>(samples.data()), static_cast<std::streamsize>(samples.size() * 2));
  return samples;
}

void WriteWave(const std::string& path, const Samples& samples) {
  const uint32_t bytes = static_cast<uint32_t>(samples.size() * 2);
  const WaveHeader header = {.size = bytes + 36, .dataSize = bytes};
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&header), sizeof header);
  file.write(reinterpret_cast<const char*>(samples.data()), bytes).flush();
  if (!file) throw std::runtime_error("Can't write " + path);
}

// The words of a phrase are played back to back, so each keeps only the pause that a sentence would have.
Samples Trimmed(const Samples& samples, int beforeMs, int behindMs) {
  const auto isAudible = [](int16_t sample) { return std::abs(sample) > 150; };
  const auto first = std::ranges::find_if(samples, isAudible);
  if (first == samples.end()) throw std::runtime_error("espeak-ng said nothing");
  Samples word(static_cast<size_t>(kRate * beforeMs / 1000));
  word.insert(word.end(), first, std::find_if(samples.rbegin(), samples.rend(), isAudible).base());
  word.resize(word.size() + static_cast<size_t>(kRate * behindMs / 1000));
  return word;
}

void Speak(const Language& language, const std::string& word, std::string text) {
  const bool continues = text.starts_with(", ");
  if (continues) text = text.substr(2) + ',';
  const std::string path = language.PathOf(word);
  std::FILE* speaker =
      popen(("espeak-ng -b 1 -s 170 -a 130 -v " + std::string(language.voice) + " -w " + path).c_str(), "w");
  if (!speaker || std::fputs(text.c_str(), speaker) < 0 || pclose(speaker) != 0)
    throw std::runtime_error("espeak-ng failed");
  WriteWave(path, Trimmed(ReadWave(path), continues ? 120 : 0, !continues && text.ends_with(',') ? 120 : 40));
}

Samples Ring(const Chime& chime) {
  Samples samples(static_cast<size_t>(kRate * chime.ms / 1000));
  for (size_t i = 0; i < samples.size(); ++i) {
    const double left = 1 - static_cast<double>(i) / static_cast<double>(samples.size());
    const double phase = 2 * std::numbers::pi * chime.hertz * static_cast<double>(i) / kRate;
    samples[i] = static_cast<int16_t>(14000 * left * left * std::sin(phase));
  }
  return samples;
}

std::string Filled(const char* pattern, int number) {
  char text[128];
  std::snprintf(text, sizeof text, pattern, number);
  return text;
}

void WriteVoice(const Language& language) {
  std::filesystem::create_directories(language.name + "/default");
  for (const Prompt& prompt : kPrompts) Speak(language, prompt.word, prompt.*language.text);
  for (const auto& [pattern, first, last, step] : kPromptSeries) {
    for (int n = first; n <= last; n += step)
      Speak(language, Filled(pattern.word, n), Filled(pattern.*language.text, n));
  }
  for (const Chime& chime : kChimes) WriteWave(language.PathOf(chime.word), Ring(chime));
}

}  // namespace

int main(int count, char** arguments) try {
  if (count != 2) {
    std::fprintf(stderr, "Usage: %s OUTPUT_FOLDER\n", arguments[0]);
    return 2;
  }
  std::filesystem::create_directories(arguments[1]);
  std::filesystem::current_path(arguments[1]);  // This keeps the argument out of the shell command.
  std::future<void> russian = std::async(std::launch::async, WriteVoice, Language{"ru", "ru", &Prompt::russian});
  WriteVoice({"en", "en-gb", &Prompt::english});
  russian.get();
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
