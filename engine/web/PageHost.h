#pragma once
#include <string>
#include <vector>

#include "base/data/Json.h"

// The other end of a WebPage: what a program that shows pages reads, writes and draws into. It hears commands as lines
// of JSON, tells events the same way, and shares its picture with whoever started it. Used by that program alone.
class PageHost {
 public:
  static constexpr int Memory = 3;                        // the descriptor of the shared picture
  static constexpr int MostWide = 2560, MostHigh = 1600;  // pixels
  static constexpr size_t Bytes = size_t{MostWide} * MostHigh * 4;

  PageHost();
  int descriptor() const { return 0; }  // readable when something may have come
  std::vector<Json> Hear();             // what has come; the other one has gone once `over`
  bool over() const { return over_; }
  void Tell(const Json& event);

  // The picture: red first, the bottom row first. Rows are as long as it is wide. It must not be touched between
  // `Show` and the command "seen".
  uint8_t* pixels() const { return pixels_; }
  void Show(int width, int height, int x, int y, int wide, int high);  // the part that has changed

 private:
  uint8_t* pixels_ = nullptr;
  std::string unread_;
  bool over_ = false;
};
