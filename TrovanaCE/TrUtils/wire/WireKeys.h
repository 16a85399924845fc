// Constants that both ends of an exchange, or the writer and the readers of a file, have to share. Changing one cuts the
// program off from every server and package made before.
#pragma once

#include <array>
#include <cstdint>

#include "TrUtils/wire/MapKey.h"

// What each step of the digest adds: floor(2^32 * |cos(i + 1)|).
inline constexpr std::array<uint32_t, 64> kDigestConstants = {
    0x8A51407D, 0x6A88995D, 0xFD7025F4, 0xA7553036, 0x489E15C1, 0xF5CDB84B, 0xC0FFBCF6, 0x253F7D7E,
    0xE93FD535, 0xD6CD6448, 0x01220AE4, 0xD806D023, 0xE84E6EA9, 0x230135D8, 0xC27AE834, 0xF5292BF4,
    0x46711AC1, 0xA90A840A, 0xFD1BBEF0, 0x687810E5, 0x8C37FC1B, 0xFFFD6EC6, 0x8867BEAC, 0x6C96FED4,
    0xFDBF77AC, 0xA59C8134, 0x4AC99BE5, 0xF66D568A, 0xBF80B2C1, 0x277D05E4, 0xEA2C8E1F, 0xD58FA982,
    0x03661ADB, 0xD93BE6CA, 0xE7585F52, 0x20C23A76, 0xC3F22CE1, 0xF47FB4D2, 0x4442B612, 0xAABC73EB,
    0xFCC24453, 0x66657006, 0x8E1BE7C3, 0xFFF5BB27, 0x867B8079, 0x6EA336BB, 0xFE09B282, 0xA3E07FDA,
    0x4CF3A208, 0xF708037E, 0xBDFDD143, 0x29B9C389, 0xEB1494A7, 0xD44DA632, 0x05AA195E, 0xDA6CA20A,
    0xE65DAC20, 0x1E8296E0, 0xC5658374, 0xF3D1564B, 0x4212F2E5, 0xAC6AF723, 0xFC63B7E7, 0x6450C165,
};

// The step and the four addends of the scrambling of traffic jam packets.
inline constexpr uint8_t kJamScrambleStep = 0x1D;
inline constexpr std::array<uint8_t, 4> kJamScrambleAddends = {0x35, 0x6B, 0xA7, 0xD3};

// Map data and the sheets of a chart. All zero: packages carry their data as they are.
inline constexpr MapKey kMapDataKey = {};
inline constexpr MapKey kSheetKey = {};
