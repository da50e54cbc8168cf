#pragma once
#include <utility>

// While one of these lives, a text that is arranged doesn't leave one word alone on its last line. Centred lines become
// as even as their number allows; others fill their width, and only one more word comes down to the last line. What is
// being typed is arranged without it, since its words would jump.
class EvenLines {
 public:
  explicit EvenLines(bool wanted) : before_(std::exchange(wanted_, wanted)) {}
  ~EvenLines() { wanted_ = before_; }
  EvenLines(const EvenLines&) = delete;
  EvenLines& operator=(const EvenLines&) = delete;
  static bool Wanted() { return wanted_; }

 private:
  static inline bool wanted_ = false;
  bool before_;
};
