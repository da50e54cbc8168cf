#pragma once
#include "app/activity/clues/ClueDef.h"
#include "app/activity/voices/IVoiced.h"
#include "app/making/documents/LibraryHeader.h"
#include "app/space/elements/ElementReach.h"

namespace Quelt::Creator {

// ---- a character of the library

struct CharacterBody {
  static constexpr const char *Platform = "platform", *Upload = "upload", *Model = "model", *Nirk = "nirk";
  std::string source = Platform;          // everything else has a link of its own
  std::string preset = "default_avatar";  // see CharacterPresets
  std::string url;
  int fileId = 0;  // of an uploaded model
  std::string fileName;
  float heightM = 1.78f;
  bool nameTag = true;
  float tagLift = 0;               // metres between the head and its name, beyond the usual
  bool mouth = true, eyes = true;  // move while they speak; blink
  FIELDS(source, preset, url, fileId, fileName, heightM, nameTag, tagLift, mouth, eyes)

  std::string File() const;  // the link of its model
};

// People who come with the program: "person_3" is the visitor of that number.
struct CharacterPresets {
  static constexpr const char *DefaultAvatar = "default_avatar", *Person = "person_";
  static constexpr std::array<std::string_view, 8> All{DefaultAvatar, "person_3",  "person_6",  "person_8",
                                                       "person_12",   "person_15", "person_19", "person_22"};
  static std::string UrlOf(std::string_view preset);
  static std::string NameKey(std::string_view preset) { return "characters.preset." + std::string(preset); }
};

// Names of which none is there twice, and none is empty.
struct Distinct {
  static std::vector<std::string> Of(const std::vector<std::string>& ids);
  static bool Read(std::vector<std::string>& ids, const Json& from, JsonRules& rules);
  static void Write(const std::vector<std::string>& ids, Json& to, JsonRules& rules);
};

struct CharacterAnimations {
  std::string standing = "anim:idle_relaxed", walking = "anim:walk_casual", running = "anim:jog",
              talking = "anim:talk_hands";
  std::vector<std::string> gestures{"anim:wave", "anim:nod", "anim:point", "anim:thumbs_up"};
  FIELDS(standing, walking, running, talking, Via<Distinct>(gestures))

  std::vector<std::string> All() const;
};

struct LookAtRule {
  bool on = true;
  float radius = 4;  // metres
  FIELDS(on, radius)
};
struct WanderRule {
  bool on = false;
  std::vector<std::string> points;  // their ids
  std::vector<float> pause{5, 10};  // between two strolls: from, to, in seconds
  FIELDS(on, points, pause)
};
struct BarksRule {  // what it says to whoever comes near
  bool on = false;
  std::string set;      // of phrases
  float radius = 3;     // metres
  float cooldown = 30;  // seconds
  FIELDS(on, set, radius, cooldown)
};
struct PosesRule {  // whether it takes the poses that points ask for
  bool on = true;
  FIELDS(on)
};

// What a character does by itself.
struct IdleLife {
  LookAtRule lookAt;
  WanderRule wander;
  BarksRule barks;
  PosesRule poses;
  FIELDS(lookAt, wander, barks, poses)
};

struct ReceiveRule {
  bool on = false;
  std::vector<std::string> accepts;
  std::string then = "keep";
  FIELDS(on, accepts, then)
};

struct CharacterBehaviour {
  static constexpr const char *WayAround = "around", *WayStraight = "straight";
  std::string dialogue;                   // that one can have with it
  float talkRange = ElementReach::Usual;  // metres
  ReceiveRule receive;
  IdleLife idle;
  float walkSpeed = 1.2f, runSpeed = 3;  // metres a second
  bool solid = true;                     // people bump into it, and it waits for those in its way
  std::string way = WayAround;           // obstacles, or straight on
  FIELDS(dialogue, talkRange, receive, idle, walkSpeed, runSpeed, solid, way)
};

struct PhraseVariant : IVoiced {
  LocText text;
  int mark = 0;  // only while it is edited: finds it again among others that move
  FIELDS(text, Inherited<IVoiced>(this))
};

struct CharacterPhrase {
  std::string id, set;
  std::string gesture;  // a motion that goes with it
  std::vector<PhraseVariant> variants;
  std::optional<ClueDef> clue;                  // that hearing it gives
  std::optional<std::vector<std::string>> was;  // earlier names, by which scripts may still ask for it
  FIELDS(id, set, gesture, variants, clue, UnlessNull(was))
};

struct CharacterDef final : ILibraryDoc {
  static constexpr const char* Kind = "characters";
  int v = 1;
  LocText name, role;
  CharacterBody body;
  CharacterAnimations animations;
  std::vector<CharacterPhrase> phrases;
  CharacterBehaviour behaviour;
  std::string thumb;  // a link
  int thumbId = 0;
  FIELDS(v, id, version, name, role, body, animations, phrases, behaviour, thumb, thumbId)

  std::string Name() const;                                                           // never empty
  std::vector<std::string> Languages() const;                                         // that it has words in
  const CharacterPhrase* Phrase(std::string_view id) const [[clang::lifetimebound]];  // in any case of letters
};

// ---- what a scene says of one that stands in it

struct CharacterPlacement {
  static constexpr const char *Block = "character", *Latest = "latest";
  std::string libraryId;
  std::string version = Latest;  // or a number: it stays as it was then
  std::string start;             // the id of a point; none: it begins where it was put
  std::string pose;              // until it moves for the first time
  std::optional<IdleLife> idle;  // in place of that of the library
  std::string name;              // the same
  FIELDS(libraryId, version, start, pose, idle, name)

  bool FollowsLatest() const { return version.empty() || version == Latest; }
  std::string Reference() const { return FollowsLatest() ? libraryId : libraryId + "@" + version; }
};

}  // namespace Quelt::Creator
