#pragma once
#include "app/activity/motions/MotionData.h"
#include "app/activity/motions/MotionDef.h"
#include "app/making/documents/QueltLibraryStore.h"

namespace Quelt::Creator {

// One motion that characters can play, as it is played.
struct AnimEntry {
  std::string id;        // "wave", or "lib:" and the id of a document
  std::string category;  // one of QueltAnimations::Categories
  LocText name;          // none where it comes with the program
  std::string clip;      // of those that come with the program: the one that plays it
  std::string motionUrl, thumbUrl;
  std::shared_ptr<const MotionData> motion;  // of one that was just imported
  float length = 0;                          // seconds, untrimmed
  bool loop = false, inPlace = false, seated = false, mirror = false;
  int repeat = 1;
  float trimStart = 0, trimEnd = 0, speed = 1;
  int version = 0;

  bool IsMotion() const { return motion || !motionUrl.empty(); }                 // plays from recorded data
  bool IsOfLibrary() const { return id.starts_with("lib:"); }                    // whosever it is
  float GaitPace() const { return clip == "jog" || clip == "run" ? 3 : 1.35f; }  // of one that goes; metres a second
  std::string Name() const;
  float End() const { return trimEnd > 0.01f && trimEnd < length ? trimEnd : length; }
  float Segment() const { return std::max(End() - trimStart, 0.01f); }
  float PlayLength() const;  // seconds, of one play
};

// The motions that characters can play: those that come with the program, those of the library of whoever is signed
// in, and those of others that the open scene names. An id can be written with "anim:" before it; "lib:a_7g@3" is a
// certain version.
class QueltAnimations {
 public:
  using Entry = std::shared_ptr<const AnimEntry>;
  using Store = QueltLibraryStore<MotionDef>;
  static constexpr std::array<std::string_view, 7> Categories{"standing", "walking", "talking", "gestures",
                                                              "emotions", "work",    "sitting"};

  static std::string_view Bare(std::string_view id [[clang::lifetimebound]]);  // without "anim:"
  static bool IsLibrary(std::string_view id) { return Bare(id).starts_with("lib:"); }

  static const std::vector<Entry>& BuiltIn();
  static std::vector<Entry> All();        // then those of the library, one's own first
  static Entry Get(std::string_view id);  // without asking anybody
  static Task<Entry> Resolve(std::string id);
  static Entry Read(const MotionDef& document);
  static bool IsMine(const AnimEntry& entry);
  static Task<std::shared_ptr<const MotionData>> LoadMotion(Entry entry);  // of an upload

  static float SecondsOf(std::string_view id);  // 0: it has no end; 2 for an unknown one
  static bool Sits(std::string_view id);
  static std::vector<std::string> Poses();         // for who stands or sits for a while
  static std::string NameOf(std::string_view id);  // in the language of the person here

  static Store& Library();
  static void Boot();
};

}  // namespace Quelt::Creator
