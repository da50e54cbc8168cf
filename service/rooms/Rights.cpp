#include "service/rooms/Rights.h"

#include <algorithm>

#include "base/Numbers.h"

const Rights& Rights::Standard() {
  static const std::initializer_list<Row> rows{
      // ---- people, and the room itself
      {Event, "24", Service},  // an echo: what people send to themselves alone needs no right
      {Event, "41", Own},      // a leap
      {Event, "60-61", All},   // drawing; see RoomBoards.cpp
      {Call, "RPC_Pose", Own},
      {Call, "RPC_AnimatorState", Own},
      {Call, "RPC_DrawLine", Own},
      {Call, "RPC_AskPose", All},
      {Call, "RPC_AskRig", All},
      {Call, "RPC_Rig", Own},
      {Call, "RPC_SendAnimatorState", All},
      {Call, "InitTickForOthers", Admin},

      {Call, "sendChatMessage", All},
      {Call, "DiffuseMessage", All},  // as long as the service has just answered him that
      {Call, "RPC_Display", Hosts},
      {Call, "LoadLearningSpace", Lead},
      {Call, "RPC_ChangeSpawnPosition", Lead},
      {Call, "RPC_AllowHandRasing", Lead},
      {Call, "PlayRaiseHandAudio", Own},
      {Call, "loadMenu", Admin},  // training targets
      {Call, "OnChangeLinkForOthers", All},
      {Call, "RPC_ChangeWebViewURL", Hosts, All},  // those of learners go with the session
      {Call, "RPC_SitRandom", Lead},
      {Call, "RPC_AskProp", All},

      // ---- keeping order
      {Call, "RPC_SetMuted", Order},
      {Call, "RPC_SetFrozen", Order},
      {Call, "RPC_SetVoiceRange", Order},
      {Call, "RPC_ChangePlayerAudioRange", Order},
      {Call, "RPC_SetBanned", Order},
      {Call, "RPC_SetAdmin", Order},
      {Call, "RPC_RefreshScenePermissions", Order},

      // ---- things in the space
      {Event, "22", All},  // a new one; of what, see RoomOffers.cpp
      {Event, "23", All},  // the end of one: whose it is, or who might take it
      {Call, "RPC_Deleted", Service, Own},
      {Call, "SetSpawnedFromApi", Own},
      {Call, "RPC_Photon_Props", Edit, All},
      {Call, "RPC_Photon_Props_and_spawn", Edit, All},
      {Call, "RPC_Set_Element_Props", Edit},  // a thing has them once: there are none of play that could be kept apart
      {Call, "RPC_Set_Object_Pose", Edit},    // where it belongs
      {Call, "RPC_Set_Object_*", Edit, All},
      {Call, "RPC_SetName", Edit, All},
      {Call, "RPC_SetActive", Edit, All},
      {Call, "RPC_SetMeshRenderer", Edit, All},
      {Call, "RPC_SetParent", Edit, All},
      {Call, "RPC_SetPivot", Edit, All},
      {Call, "RPC_ClearPivot", Edit, All},
      {Call, "RPC_ChangeMaterialsColors", Edit, All},
      {Call, "SetTypeManualy", Edit, All},
      {Call, "TagObjectRPC", Edit, All},
      {Call, "UpdateText*", Edit, All},
      {Call, "ChangeType", Edit, All},
      {Call, "ChangeIntensity", Edit, All},
      {Call, "ChangeColor", Edit, All},
      {Call, "ChangeRange", Edit, All},
      {Call, "ChangeAngle", Edit, All},
      {Call, "RpcFrozenPose", Edit, Own},  // where it belongs
      {Call, "RpcCurrentPose", Edit, Own},
      {Call, "RPC_Set_Media_*", All},
      {Call, "RPC_Media_Command", All},
      {Call, "RPC_Clip_States", All},
      {Call, "RPC_Animation_Command", All},
      {Call, "RPC_Pdf_Page", All},
      {Call, "RPC_GrowImage", Script},
      {Call, "RPC_MinimizeImage", Script},
      {Call, "StartIot", Script},
      {Call, "RPC_LinkCounterToVariable", Script},
      {Call, "RPC_RollDiceTo", Master},
      {Request, "board.clear", All},  // who decides knows the rule of that board
      {Request, "dice.roll", All},    // who decides looks whether a script does such a thing
      {Call, "SelectEnvironementEvent", Lead},

      // ---- scripts: writing them
      {Event, "100-109", Write},
      {Call, "RPC_PageCrud", Write},
      {Call, "RPC_PageSaved", Write},
      {Call, "RPC_MessageCrud", Write},
      {Call, "RPC_ApplyPageReload*", Write},
      {Call, "RPC_Access*", Write},

      // ---- scripts: running them
      // From those who may only play it is heard as play: then a script of the scene must have such a block.
      {Call, "RPC_StartScript", Write | Hosts | Master | Asked, Script},
      {Call, "RPC_StopPage", Write | Hosts | Master, Script},
      {Call, "RPC_StopAll", Write | Hosts | Master, Script},
      {Call, "RPC_RaiseMessage", Write | Hosts | Master, Script},
      {Call, "RPC_ResetAllVariables", Write | Hosts | Master, Script},
      {Call, "RPC_SetVariable", Master | ToMaster},
      {Call, "RPC_ChangeVariableBy", Master | ToMaster},
      {Call, "RPC_VariablesHeard", Master},
      {Call, "RPC_RequestLateJoinSupplement", All},
      {Call, "RPC_VersionManifestResponse", Master | Asked},
      {Call, "RPC_ApplySceneScope", Master | Asked},
      {Call, "RPC_ApplyUnsavedPage", Master | Asked},
      {Call, "RPC_ReplayVariableBatch", Master | Asked},
      {Call, "RPC_LateJoinComplete", Master | Asked},
      {Notice, "effects.told", Script},
      {Request, "effects.keep", All},
      {Request, "script.had", All},  // what has happened to the sender once
      {Notice, "script.ran", Master},
      {Notice, "scripts.stopped", Write | Hosts | Master},
      {Notice, "scripts.lights", Write | Hosts | Master},  // asks which of them run
      {Notice, "scripts.run", All},                        // the answer
      {Request, "script.waits", All},                      // who decides looks whether a script does such a thing
      {Request, "script.went", All},                       // of one's own
      {Request, "script.left", All},
      {Call, "RPC_SetGravity", Script},
      {Call, "RPC_SetKinematic", Script},
      {Call, "RPC_SetSolid", Script},
      {Call, "RPC_MediaPlayerCommand", Script},
      {Call, "RPC_AnimationCommand", Script},

      // ---- roles, points, limits
      {Request, "players.*", All},
      {Request, "people.list", All},
      {Request, "people.told", All},  // who decides looks whether a script does such a thing
      {Notice, "people.told", Script},
      {Notice, "people.listed", Script},
      {Notice, "hub.refused", Master},  // to whoever asked for what they may not
      {Request, "hub.ask", All},        // whether all that was asked before is done
      {Notice, "hub.ask", All},
      {Notice, "hub.answer", All},
      {Notice, "players.briefing", Script},
      {Notice, "players.badge", Script},
      {Request, "score.*", All},  // who decides looks whether a rule gives that
      {Notice, "score.end", Master},
      {Notice, "score.results", Script},
      {Notice, "score.message", All},  // who receives it looks whether a host says it
      {Notice, "gauge.show", Script},

      // ---- zones and doors
      {Request, "gate.set", All},   // who decides looks whether a script does such a thing
      {Request, "gate.ts.*", All},  // for oneself
      {Request, "gate.key", All},   // who decides looks whether they carry it

      // ---- items, places for them, hunts
      {Request, "item.*", All},
      {Request, "spot.*", All},
      {Request, "hunt.*", All},
      {Notice, "flow.item.*", Script},
      {Notice, "hunt.start", Script},

      // ---- tasks, and the way to them
      {Request, "objectives.*", All},  // who decides looks at what they may
      {Notice, "objectives.*", Script},
      {Notice, "guide.*", Script},

      // ---- controls. Scripts set and allow them, whoever runs them
      {Request, "control.code", All},
      {Notice, "control.used", All},
      {Notice, "control.codeAnswer", Master},
      {Notice, "control.personal", Script},
      {Notice, "control.allow", Script},

      // ---- screens
      {Notice, "screen.*", Script},

      // ---- dialogues
      {Request, "dialogue.stop", All},
      {Request, "talk.attach", All},
      {Notice, "dialogue.startOwn", Script},
      {Notice, "dialogue.stopOwn", Script},
      {Notice, "dialogue.event", All},
      {Notice, "dialogue.done", All},

      // ---- films
      {Request, "present.play", All},  // who decides looks whether a script does such a thing
      {Request, "present.own", All},
      {Request, "present.stop", All},
      {Request, "present.skip", All},

      // ---- quizzes
      {Request, "quiz.*", All},  // who decides looks who may start or move a run
      {Notice, "quiz.stop", Master},
      {Notice, "quiz.review.taken", All},  // who receives it looks whether a host says it
      {Notice, "quiz.reviewed", All},

      // ---- the laboratory
      {Request, "lab.*", All},  // who decides looks at what they may
      {Notice, "lab.*", Script},

      // ---- games in ready-made worlds
      {Request, "world.*", All},  // who decides looks whether it can be so
      {Notice, "world.*", Master},

      // ---- events and tasks of scenes from before the scripts
      {Request, "older.*", Write},
      {Request, "older.fire", All},  // that its trigger has happened; who decides looks whether it may begin

      // ---- cards, music, calls
      {Request, "present.music", All},  // who decides looks whether a script does such a thing
      {Notice, "present.*", Script},
      {Notice, "present.click", All},  // on a card, to who waits for it

      // ---- documents, cards, sessions
      {Notice, "*.changed", All},  // there is a new version
      {Notice, "docs.*", Script},
      {Request, "docs.*", All},  // who decides looks who may turn a page
      {Notice, "info.open", Script},
      {Notice, "inspect.*", Script},
      {Notice, "kit.*", Script},
      {Notice, "session.told", Master},  // to whoever leads: the service believes them alone
      {Notice, "session.ended", Hosts | Master},
      {Notice, "session.again", Hosts | Master},  // to whoever begins anew
      {Notice, "session.greet", Edit},            // to whoever was here before an activity was added
      {Request, "session.*", All},                // who decides looks who may begin it anew for all
  };
  static const Rights rights(rows, KeptValues::Table);
  return rights;
}

namespace {

bool Fits(std::string_view pattern, std::string_view name) {
  const size_t star = pattern.find('*');
  if (star == std::string_view::npos) return name == pattern;
  if (!name.starts_with(pattern.substr(0, star))) return false;
  for (size_t at = star; at <= name.size(); ++at) {
    if (Fits(pattern.substr(star + 1), name.substr(at))) return true;
  }
  return false;
}

}  // namespace

Rights::Rights(std::initializer_list<Row> rows, std::span<const KeptValues::Row> values) {
  events_.fill({Master, Master});
  for (const KeptValues::Row& value : values) {
    Names& names = names_[value.whose == KeptValues::Room ? RoomInfo : PlayerInfo];
    const May may{value.who, value.who};
    if (value.name.ends_with('*'))
      names.patterns.push_back({value.name, may});
    else
      names.exact.emplace(value.name, may);
  }
  for (const Row& row : rows) {
    const May may{row.who, row.inPlay == AsElse ? row.who : row.inPlay};
    Names& names = names_[row.what];
    if (row.what == Event) {
      const size_t dash = row.name.find('-');
      const int first = Numbers::ParseInt(row.name.substr(0, dash)).value_or(0),
                last =
                    dash == std::string_view::npos ? first : Numbers::ParseInt(row.name.substr(dash + 1)).value_or(0);
      std::fill(events_.begin() + first, events_.begin() + last + 1, may);
    } else if (row.name.find('*') != std::string_view::npos) {
      names.patterns.push_back({row.name, may});
    } else {
      names.exact.emplace(row.name, may);
    }
  }
  for (Names& names : names_) {
    std::ranges::stable_sort(names.patterns, std::greater(), [](const Pattern& one) { return one.name.size(); });
  }
}

Rights::May Rights::Find(What what, std::string_view name) const {
  const Names& names = names_[what];
  if (auto exact = names.exact.find(name); exact != names.exact.end()) return exact->second;
  for (const Pattern& pattern : names.patterns) {
    if (Fits(pattern.name, name)) return pattern.may;
  }
  const unsigned otherwise = what == PlayerInfo ? Own : Master;
  return {otherwise, otherwise};
}

unsigned Rights::Of(const RoomRights& rights, bool promoted) {
  const bool order = rights.keepsOrder || promoted, hosts = rights.hosts || order;
  unsigned is = All;
  if (order) is |= Order;
  if (hosts) is |= Hosts;
  if (hosts || rights.edits || rights.writes) is |= Lead;
  if (rights.edits) is |= Edit;
  if (rights.writes) is |= Write;
  if (rights.admin) is |= Admin;
  return is;
}
