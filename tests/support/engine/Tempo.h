#pragma once

// How many times faster seconds pass beside other programs, if all of them are told the same. What takes people minutes
// is tested sooner then; a busy machine is as fast as it can.
struct Tempo {
  static inline double times = 1;
  explicit Tempo(double faster) { times = faster; }
  Tempo(const Tempo&) = delete;
  ~Tempo() { times = 1; }
};
