#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// A picture in memory: four bytes a pixel, red first, alpha straight, the bottom row first.
// Reading and writing files works on any thread.
struct Pixels {
  int width = 0, height = 0;
  std::vector<uint8_t> rgba;

  Pixels() = default;
  Pixels(int width, int height)
      : width(width), height(height), rgba(static_cast<size_t>(width) * static_cast<size_t>(height) * 4) {}
  uint8_t* At(int x, int y) {
    return &rgba[(static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)) * 4];
  }
  const uint8_t* At(int x, int y) const { return const_cast<Pixels*>(this)->At(x, y); }

  Pixels Halved() const;                              // each pixel the mean of four
  Pixels Resized(int width, int height) const;        // soft; made smaller in halves, so that nothing is left out
  static std::vector<Pixels> Halvings(Pixels whole);  // itself and all its smaller copies, down to a single pixel

  // PNG, JPEG or WebP, told apart by their first bytes. Answers what is wrong with the file, or nothing.
  static std::string Decode(std::span<const uint8_t> file, Pixels& into);
  std::vector<uint8_t> EncodePng() const;
  std::vector<uint8_t> EncodeJpeg(int quality) const;  // without alpha
  // Answers whether the file stands there, whole.
  bool SavePng(const std::string& path) const;
};
