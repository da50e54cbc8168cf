#pragma once
#include "base/Only.h"
#include "engine/scene/Component.h"

// Says in the log which frames took long in the first minute of something, and what went on in them.
class QueltHitchRecorder final : public Component {
 public:
  static constexpr float WatchSeconds = 60, LongMs = 50;
  static constexpr int Order = -100000;  // so that a frame is measured from start to start

  static void Begin(std::string_view what);
  // Notes what is done in this frame. Ask first whether somebody watches if the text takes time to build.
  static void Mark(std::string_view text);
  static bool Watching();

  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;

 private:
  static constexpr size_t LinesKept = 3, LineLength = 120;
  static constexpr int Told = 10;  // frames; after them, only those that took clearly longer than all before
  static inline Only<QueltHitchRecorder> instance;
  void Restart(std::string_view what);
  void Hear(Log::Level level, std::string_view line);
  void Write(float milliseconds, double since);
  void Forget();

  std::string watched_ = "the room";
  double from_ = 0, until_ = 0, frame_ = 0;
  int longFrames_ = 0;
  float worst_ = 0, total_ = 0;
  std::vector<std::string> marks_, lines_;
  size_t markCount_ = 0, lineCount_ = 0, skipped_ = 0;
};
