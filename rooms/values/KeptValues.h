#pragma once
#include <algorithm>
#include <string_view>

#include "rooms/values/WhoMay.h"

// All values that a room keeps: whose each is, who writes it, and how long it lasts. The service and the program both
// go by this table, so a feature with a new value adds a row here and nothing else. Everybody in the room hears of
// every value, also those who come later.
namespace KeptValues {

using enum WhoMay::Who;

enum Whose : uint8_t { Room, Person };

enum Until : uint8_t {
  Moment,   // until its feature removes it; a person's also ends when they leave the room
  Session,  // until a session begins anew; a person's also until they begin anew alone. They find it again on return
  Scene,    // like Session, but it stays where the scene keeps it for the next group
  Closed,   // until the room closes. A person finds theirs again on return
  Always,   // a person takes it along to the next room
};

struct Row {
  Whose whose;
  std::string_view name;  // one with a star at its end stands for all that begin so
  unsigned who;
  Until until;

  constexpr bool Fits(std::string_view key) const {
    return name.ends_with('*') ? key.starts_with(name.substr(0, name.size() - 1)) : key == name;
  }
  // A person who leaves the room finds it again on return. The session's record holds its last state.
  constexpr bool ComesBack() const { return until == Session || until == Scene || until == Closed; }
  // Those who begin anew don't have it any more.
  constexpr bool EndsWithSession() const { return until == Session || until == Scene; }
};

inline constexpr Row Table[]{
    // ---- the room itself
    {Room, "MatchKey", Opener, Closed},
    {Room, "RoomName", Opener, Closed},
    {Room, "SceneName", Opener, Closed},
    {Room, "unsaved", Service, Moment},
    {Room, "shownOut", Service, Moment},  // why somebody is sent home
    {Room, "anew", Master, Closed},       // the number of the session's start
    {Room, "was.*", Master, Moment},      // of the session that ended, for those who were away then

    // ---- people
    {Person, "uid", Service, Always},     // whose account it is
    {Person, "before", Service, Moment},  // the numbers that they had earlier
    {Person, "hs", Service, Moment},      // whether they may host
    {Person, "ed", Service, Moment},      // whether they make the scene with its owner
    {Person, "av", Own, Always},          // avatar and picture
    {Person, "img", Own, Always},
    {Person, "extra", Own, Moment},  // a guest for show
    {Person, "vShown", Own, Moment},
    {Person, "covered", Own, Moment},  // doesn't see the room yet
    {Person, "cn_page", Own, Moment},  // the page of blocks that they look at
    {Person, "anew", Own, Closed},     // to which start of the session their own values belong
    {Person, "scn", Master, Closed},   // the same for their points

    // ---- keeping order, by account
    {Room, "ban:*", Service, Closed},
    {Room, "promoted:*", Service, Closed},
    {Room, "muted:*", Service, Closed},
    {Room, "frozen:*", Service, Closed},

    // ---- making the scene
    {Room, "quelt.placed", Master, Closed},  // how many elements stand in it
    {Room, "quelt.before.*", Edit, Moment},  // what isn't saved yet
    {Room, "quelt.removed.*", Edit, Moment},
    {Room, "quelt.by.*", Edit, Moment},    // who has changed it
    {Room, "quelt.letGo", Edit, Moment},   // the last maker didn't want to save
    {Room, "quelt.taken.*", All, Moment},  // what scripts have deleted: the next session has it again
    {Room, "quelt.saved", Edit, Moment},
    {Room, "quelt.saves", Edit, Moment},
    {Room, "cobblenew_locks", Write, Moment},  // pages in somebody's hand

    // ---- scripts
    {Room, "cn_autostarted", Master, Closed},
    {Room, "cn_left", Master, Moment},  // which pages run, while one person alone knows it, and their variables
    {Room, "cn_left.*", Master, Moment},
    {Room, "cn_fx_*", Master, Moment},           // whether all are frozen, what is highlighted or muted for them
    {Person, "cn_fx_*", Own | Master, Session},  // the same for them alone, where it is otherwise
    {Room, "cn_copy_*", Own | Master, Moment},
    {Room, "had.*", Master, Session},    // what has happened to people once
    {Room, "sw.*", Master, Session},     // where scripts stand that wait
    {Room, "sb.*", Master, Closed},      // which start of a page has begun, and its clocks
    {Room, "greets.*", Master, Moment},  // with whom scripts have yet to greet
    {Room, "restarts", Master, Moment},  // the scripts of a new session are about to begin
    {Room, "ends", Master, Session},     // the session that is about to end, and who tells the service
    {Person, "pv.*", Own, Session},      // what only their own device would know: points of a dialogue, photos

    {Room, "told.*", Master, Session},  // what scripts have said to everybody
    {Person, "told", Own, Session},     // what they have heard of that
    {Person, "told.*", Own, Session},   // what they hear again when they come back

    // ---- things in the space
    {Room, "mv.*", All, Session},          // moves on paths
    {Room, "kf.*", All, Session},          // animations
    {Room, "quelt.av.*", All, Session},    // of ready-made spaces: where a film or a sound is
    {Room, "quelt.sound.*", All, Closed},  // and how it sounds, as a host has set it
    {Room, "chp.*", All, Session},         // of characters: how they stand, their face, whom they follow
    {Room, "chy.*", All, Session},
    {Room, "chf.*", All, Session},
    {Room, "chl.*", Master, Session},  // at whom they look, whom they have met, their dialogue
    {Room, "chg.*", Master, Session},
    {Room, "chd.*", Master, Session},
    {Room, "night", Lead | Edit | Master, Session},
    {Person, "nouse", Master, Session},  // things that they may not use

    // ---- ready-made worlds
    {Room, "museum.listens", Lead | Master, Session},
    {Room, "wd.*", Master, Session},

    // ---- roles and points
    {Room, "rs", Master, Closed},  // roles and teams by account
    {Room, "ss", Master, Session},
    {Room, "rc", Master, Session},   // accounts that have chosen their role
    {Room, "ri.*", Master, Moment},  // may choose a role again
    {Person, "rl", Master, Moment},  // role and team: `rs` brings them back
    {Person, "tm", Master, Moment},
    {Room, "sct.*", Master, Session},  // points of teams and of the room
    {Room, "scr", Master, Session},
    {Person, "sc", Master, Session},  // points, skills, badges, and what speaks against a badge
    {Person, "sk", Master, Session},
    {Person, "bd", Master, Session},
    {Person, "slip", Master, Session},
    {Person, "rg", Own, Session},  // the roles that have given them their things
    {Person, "gz", Own, Session},  // gauges that scripts show

    // ---- zones, doors, seats
    {Room, "zo.*", All, Session},    // on or off; scripts switch them, whoever runs them
    {Room, "zc.*", Master, Moment},  // characters and things in them
    {Room, "zb.*", Master, Moment},
    {Room, "gt.*", Master, Session},  // doors open for all, and for accounts
    {Room, "gp.*", Master, Session},
    {Room, "ts.*", Master, Session},  // turnstiles
    {Person, "zn", Own, Moment},
    {Person, "seat", Own, Moment},
    {Person, "vg", Master, Moment},  // the group in which they talk among few

    // ---- items, places for them, hunts
    {Room, "it.*", Master, Session},  // who has them, how many are left, which are shown
    {Room, "st.*", Master, Session},
    {Room, "ih.*", Master, Session},
    {Room, "ig.*", Master, Session},  // on their way to somebody
    {Room, "wi.*", Master, Session},  // on the floor
    {Room, "ds.*", Master, Session},
    {Person, "bag", Own, Moment},  // what they carry, for others to see
    {Person, "hold", Own, Moment},
    {Person, "given", Own, Session},  // of that, what scripts and roles gave them: it lies nowhere to be taken again
    {Person, "dsp", Own, Moment},     // what lies in their own places, in numbers
    {Person, "dso", Own, Session},    // and of that, what lies nowhere else once they have left
    {Room, "hn.*", Master, Session},  // hunts of a team or the room: finds, and whether they were started
    {Room, "hs.*", Master, Session},
    {Person, "hn.*", Own, Session},
    {Person, "hs.*", Own, Session},

    // ---- tasks
    {Room, "ob.*", Master, Session},
    {Room, "os.*", Master, Session},
    {Person, "ob.*", Own, Session},
    {Person, "os.*", Own, Session},
    {Person, "ol", Own, Session},  // the list to which they have turned

    // ---- controls and screens; scripts set them, whoever runs them
    {Room, "ct.*", All, Session},
    {Room, "ca.*", All, Session},  // who may use them
    {Room, "cn.*", All, Session},  // which of several was switched last
    {Person, "cp", Own, Session},  // as only they see them
    {Room, "sc.*", All, Session},

    // ---- dialogues
    {Room, "dl.*", First | Writer | Master, Session},  // a group's: whoever drives it
    {Person, "dlw", Own, Moment},                      // with whom they talk
    {Person, "dlp", Own, Session},                     // in a group: what they choose, and which one they have left
    {Person, "dlc", Own, Session},
    {Person, "dll", Own, Session},
    {Person, "talk", Master, Session},  // characters that offer to talk to them

    // ---- films and music
    {Room, "cs", Master, Session},
    {Room, "csn", Master, Session},    // the next for everybody
    {Room, "cso.*", Master, Session},  // for some people
    {Room, "mu", Master, Session},

    // ---- quizzes
    {Room, "qz.*", Master, Session},  // runs, how many gave which answer, points
    {Person, "qz.*", Own, Session},   // how far somebody is, and their results
    {Room, "qw.*", Master, Session},  // written answers that a host has yet to read

    // ---- documents and tools
    {Room, "dp.*", Master, Session},  // pages of boards
    {Room, "dd.*", Master, Session},  // documents that scripts show on them
    {Person, "dg", Own, Session},     // documents that they got, and those that they have read
    {Person, "dr", Own, Session},
    {Person, "kt", Own, Session},   // tools
    {Person, "cl", Own, Session},   // clues
    {Person, "clw", Own, Session},  // those of them that the service may not have yet

    // ---- the laboratory
    {Room, "lb.*", Master, Scene},    // what stands in it
    {Room, "lu.*", Master, Session},  // who uses what
    {Room, "lc.*", Master, Scene},    // who owns which station
    {Room, "ld.*", Master, Moment},   // what came of somebody's last deed
    {Room, "lab.kept", Master, Closed},
    {Person, "lw", Own, Session},  // coat, goggles, gloves

    // ---- events and tasks of scenes from before the scripts
    {Room, "older.*", Master, Closed},
    {Room, "older.run.*", Master, Session},
};

// The row with the longest name that fits. Null: there is no such value.
constexpr const Row* Find(Whose whose, std::string_view key) {
  const Row* best = nullptr;
  for (const Row& row : Table) {
    if (row.whose == whose && row.Fits(key) && (!best || row.name.size() > best->name.size())) best = &row;
  }
  return best;
}

// Any learner's device may decide, and it ends the session's values. The service refuses all that it removes if one
// isn't its to write.
static_assert(std::ranges::all_of(Table, [](const Row& row) {
  return row.whose == Person || !row.EndsWithSession() || row.who & (Master | All);
}));

}  // namespace KeptValues
