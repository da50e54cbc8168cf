#pragma once
#include "app/activity/stage/MusicCue.h"
#include "base/Math.h"

namespace Quelt::Creator {

// Where a camera stands, and where it looks.
struct CameraPose {
  std::vector<float> p{0, 1.7f, 0};  // metres
  std::vector<float> r{10, 0, 0};    // degrees: down, right, roll
  std::string point;                 // the point it was taken from, for who edits the film
  FIELDS(p, r, point)

  static CameraPose Of(Vector3 position, Quaternion rotation);
  static float R(float value);  // to a thousandth
  Vector3 Position() const;
  Quaternion Rotation() const;
  bool Set() const;  // somewhere else than where a new one stands
  bool operator==(const CameraPose&) const = default;
};

// The fields that all pieces of a film have. Times are seconds since the film began.
struct Clip {
  std::string id;
  float at = 0;
  float len = 3;
  FIELDS(id, at, len)
  float End() const { return at + len; }
  bool operator==(const Clip&) const = default;
};

struct ShotClip : Clip {
  static constexpr const char *Still = "still", *Ab = "ab", *Path = "path";          // kind
  static constexpr const char *Normal = "normal", *Wide = "wide", *Close = "close";  // lens
  static constexpr const char *Smooth = "smooth", *Constant = "constant";            // motion
  static constexpr const char *Cut = "cut", *Blend = "blend", *Fade = "fade";        // next
  std::string name;
  std::string kind = Still;  // it stays at `from`, moves from there to `to`, or flies along a path
  CameraPose from, to;
  std::string path;     // id or name
  float height = 1.7f;  // over the stops of the path
  std::string lookAt;   // see GuideTargets; empty: as it stands or flies
  std::string lens = Normal;
  std::string motion = Smooth;
  std::string next = Cut;  // how it becomes the following shot
  FIELDS(Inherited<Clip>(this), name, kind, from, to, path, height, lookAt, lens, motion, next)
  float Fov() const;  // degrees, from top to bottom
  bool operator==(const ShotClip&) const = default;
};

// A character does something. It takes as long as it takes, whatever `len` says.
struct ActClip : Clip {
  static constexpr const char *GoTo = "goto", *Follow = "follow", *Face = "face", *Gesture = "gesture", *Pose = "pose",
                              *Say = "say";
  static constexpr std::array<std::string_view, 6> Kinds{GoTo, Follow, Face, Gesture, Pose, Say};
  std::string character;  // id or name
  std::string kind = GoTo;
  std::string value;  // a point, a path, a target of GuideTargets, a motion (of a pose, none: it just stands), a phrase
  bool run = false;
  FIELDS(Inherited<Clip>(this), character, Named("do", kind), value, run)
  bool operator==(const ActClip&) const = default;
};

struct NarrationClip : Clip {
  std::string line;
  FIELDS(Inherited<Clip>(this), line)
  bool operator==(const NarrationClip&) const = default;
};

struct MusicClip : Clip {
  MusicCue cue;
  FIELDS(Inherited<Clip>(this), cue)
  bool operator==(const MusicClip&) const = default;
};

struct CardClip : Clip {
  std::string card;
  FIELDS(Inherited<Clip>(this), card)
  bool operator==(const CardClip&) const = default;
};

struct FadeClip : Clip {
  static constexpr const char *In = "in", *Out = "out";
  std::string dir = In;  // from the colour to the picture, or from the picture to the colour
  std::string colour = "#000000";
  FIELDS(Inherited<Clip>(this), dir, colour)
  bool operator==(const FadeClip&) const = default;
};

// A short film made of the space itself: what the camera sees, what characters do, and what is said, played and shown
// over it.
struct CutsceneBlock {
  std::string name;  // empty: that of its record
  float length = 12;
  bool skippable = true;  // by each viewer, for themselves
  bool letterbox = true;
  bool forceSubtitles = false;  // also for those who have turned them off
  std::vector<ShotClip> shots;
  std::vector<ActClip> acts;
  std::vector<NarrationClip> narration;
  std::vector<MusicClip> music;
  std::vector<CardClip> cards;
  std::vector<FadeClip> fades;
  std::vector<std::string> cast;  // characters that have a row in the editor, also without an act
  FIELDS(name, length, skippable, letterbox, forceSubtitles, shots, acts, narration, music, cards, fades, cast)

  std::vector<const Clip*> All() const;  // lane by lane
  const Clip* Find(std::string_view id) const [[clang::lifetimebound]];
  Clip* Find(std::string_view id) { return const_cast<Clip*>(std::as_const(*this).Find(id)); }
  const ShotClip* ShotAt(float time) const [[clang::lifetimebound]];  // none: it hasn't begun
  std::string FreeId(std::string_view stem) const;
  bool Remove(const Clip& clip);  // false: it is no clip of this film
  bool operator==(const CutsceneBlock&) const = default;
};

}  // namespace Quelt::Creator
