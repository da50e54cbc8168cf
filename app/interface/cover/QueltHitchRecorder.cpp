/*
 * Measures the time from one OnFrame to the next for WatchSeconds and logs the long frames with
 * what was noted during them. Mark and the log listener Hear fill marks_ and lines_; OnFrame
 * writes them out if the frame was long, then calls Forget so that the next frame starts empty.
 * When the time is up it logs a summary and disables itself, which also stops the listening until
 * Begin starts it again.
 */
#include "app/interface/cover/QueltHitchRecorder.h"

#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace {

// Texts of a frame take the places of those of earlier frames, so that a calm one asks for no memory.
void Note(std::vector<std::string>& list, size_t& count, std::string_view text) {
  // count says how many places this frame has used; the list itself never shrinks.
  if (count == list.size()) list.emplace_back();
  list[count++] = text;
}

std::string Whole(float value) { return Numbers::Format(value, "0"); }

}  // namespace

void QueltHitchRecorder::Begin(std::string_view what) {
  if (!instance.Get()) instance = Scenes::Kept().Add("QueltHitchRecorder").Add<QueltHitchRecorder>();
  instance.Get()->Restart(what);
}

bool QueltHitchRecorder::Watching() { return instance.Get() && instance.Get()->enabled(); }

void QueltHitchRecorder::Mark(std::string_view text) {
  if (Watching()) Note(instance.Get()->marks_, instance.Get()->markCount_, text);
}

void QueltHitchRecorder::Restart(std::string_view what) {
  watched_ = what;
  // A Begin during a running watch drops its counts, and no summary is written for it.
  worst_ = total_ = 0;
  longFrames_ = 0;
  frame_ = from_ = Clock::RealTime();
  until_ = from_ + WatchSeconds;
  Forget();
  SetEnabled(true);
}

void QueltHitchRecorder::OnEnable() { Log::heard().Listen(this, &QueltHitchRecorder::Hear); }
void QueltHitchRecorder::OnDisable() { Log::heard().Stop(this, &QueltHitchRecorder::Hear); }

void QueltHitchRecorder::Hear(Log::Level, std::string_view line) {
  // Its own reports are not things that happened in the watched frame.
  if (line.starts_with("[Hitch]")) return;
  if (lineCount_ == LinesKept) {
    ++skipped_;
    return;
  }
  line = line.substr(0, line.find_first_of("\r\n"));
  if (Text::Length(line) > LineLength)
    Note(lines_, lineCount_, Text::Cut(line, LineLength) + "...");
  else
    Note(lines_, lineCount_, line);
}

void QueltHitchRecorder::OnFrame() {
  double now = Clock::RealTime();
  float milliseconds = static_cast<float>((now - frame_) * 1000);
  if (milliseconds > LongMs) {
    ++longFrames_;
    // worst_ still leaves this frame out here: after ten long frames and a worst of 200 ms, the
    // next one must take over 250 ms to be written.
    total_ += milliseconds;
    // Where all frames take long, such as without a graphics card, the summary says enough.
    if (longFrames_ <= Told || milliseconds > 1.25f * worst_) Write(milliseconds, frame_ - from_);
    worst_ = std::max(worst_, milliseconds);
  }
  Forget();
  frame_ = now;
  if (now < until_) return;
  Log::Info("[Hitch] First " + Whole(WatchSeconds) + " s of " + watched_ + ": " + std::to_string(longFrames_) +
            " frames over " + Whole(LongMs) + " ms, worst " + Whole(worst_) + " ms, " +
            Numbers::Format(total_ / 1000, "0.0") + " s in all.");
  SetEnabled(false);
}

void QueltHitchRecorder::Write(float milliseconds, double since) {
  std::string text = "[Hitch] +" + Numbers::Format(since, "0.0") + " s: " + Whole(milliseconds) + " ms";
  for (size_t i = 0; i < markCount_; ++i) text += (i ? "; " : " | ") + marks_[i];
  for (size_t i = 0; i < lineCount_; ++i) text += (i ? " / " : " | log: ") + lines_[i];
  if (skipped_) text += " (+" + std::to_string(skipped_) + " more)";
  if (!markCount_ && !lineCount_)
    text += " | nothing marked (rendering, garbage collection, or a system without a mark)";
  Log::Info(text);
}

void QueltHitchRecorder::Forget() { markCount_ = lineCount_ = skipped_ = 0; }
