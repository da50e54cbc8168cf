/*
 * Carries out the blocks for films, sounds and pictures. What is meant for some people goes out as
 * an effect with a key and a value, which Read unpacks and an Apply function carries out on the
 * devices reached. Playing, pausing and stopping for the room go through the element and its media
 * instead. Muting is sent as an effect even for the whole room, and it is the one state here that
 * is registered as lasting.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/world/World.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/FilmWindow.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "base/Text.h"
#include "base/data/Json.h"

// Films, sounds and pictures: played and opened by scripts, for the room or for some of the people in it.
namespace {

std::string MediaWord(std::string_view choice) { return Text::Lower(Text::Trim(choice)); }

Audience Reached(const std::optional<Choice>& audience) {
  return ScriptAuthority::ParseAudience(audience.value_or(Choice()));
}

// Effects on a thing carry its key and a word or a yes.
std::string Payload(const Node& thing, Json value) {
  return WriteJson(Json::array({SceneTargets::KeyOf(&thing), std::move(value)}));
}
// The thing is null when the payload can't be read or its key finds nothing, so whoever calls Read
// checks it first.
struct Effect {
  Node* thing = nullptr;
  Json value;
};
Effect Read(const std::string& payload) {
  const auto parts = ReadJson(payload);
  // The key's type is checked here because get<std::string> below needs a string.
  if (!parts || !parts->is_array() || parts->size() < 2 || !(*parts)[0].is_string()) return {};
  return {SceneTargets::Find((*parts)[0].get<std::string>()), (*parts)[1]};
}

// ---- playing

void ApplyMedia(const std::string& payload, const ScriptRun&) {
  const Effect effect = Read(payload);
  auto* media = effect.thing ? effect.thing->Below<QueltElementTraits>() : nullptr;
  if (!media) return;
  const std::string action = AsText(effect.value).value_or("");
  // At most one of these tests matches, and an unknown action does nothing.
  if (action == "play" || action == "pause") media->Run(action == "play");
  if (action == "stop") media->StopHere();
  // The yes or no becomes a gain of 1 or 0.
  if (action == "mute" || action == "unmute") media->SetLocalGain(action == "unmute");
}

// A muted film goes on for everybody, without sound on the devices that muted it.
void Control(ScriptRun& run, const Choice& chosen, const Choice& target, const std::optional<Choice>& audience,
             const char* block) {
  Node* thing = run.Target(target, block);
  if (!thing) return;
  std::string action = MediaWord(chosen);
  // An empty action means play, and "resume" is only another word for it, so the tests below
  // needn't know either.
  if (action.empty() || action == "resume") action = "play";
  const Audience reached = Reached(audience);
  const bool personal = reached.IsPersonalFor(&run);
  // Mute and unmute go this way even when they aren't personal. The audience is then the default
  // one, and the chosen audience is passed on only for a personal effect.
  if (personal || action == "mute" || action == "unmute")
    return ScriptEffects::Send("media", Payload(*thing, action), personal ? reached : Audience(), &run);
  auto* element = thing->Get<RuntimeMadeObject>();
  auto* media = thing->Below<QueltElementTraits>();
  // The room's way needs both the element and its media; if either is missing, nothing happens.
  if (!element || !media) return;
  if (action == "play" || action == "pause") element->SetMediaPlayingForRoom(action == "play");
  if (action == "stop") media->StopForRoom(*element);
}

void ControlVideo(ScriptRun run, Choice action, Choice target, std::optional<Choice> audience) {
  Control(run, action, target, audience, "Video");
}
void ControlAudio(ScriptRun run, Choice action, Choice target, std::optional<Choice> audience) {
  Control(run, action, target, audience, "Sound");
}

// ---- opening large

void GrowVideo(ScriptRun run, Choice action, Choice target, std::optional<Choice> audience) {
  const std::string word = MediaWord(action);
  // True means close, as ApplyVideoGrow reads it. Any word but these two, an empty one too,
  // enlarges.
  if (const Node* thing = run.Target(target, "Enlarge video"))
    ScriptEffects::Send("video_grow", Payload(*thing, word == "minimize" || word == "close"), Reached(audience), &run);
}

void ApplyVideoGrow(const std::string& payload, const ScriptRun&) {
  const Effect effect = Read(payload);
  if (!effect.thing) return;
  // A value that can't be read counts as false and so enlarges.
  if (AsFlag(effect.value).value_or(false)) {  // never the window of another film
    if (FilmWindow::IsOpen() && FilmWindow::Instance->owner() &&
        FilmWindow::Instance->owner()->node().IsBelow(*effect.thing))
      FilmWindow::Close();
    return;
  }
  auto* grow = effect.thing->Below<QueltVideoGrow>();
  // The QueltVideoGrow is added on demand, and only to a thing with a FilmPlayer; without one the
  // effect is dropped.
  if (!grow && effect.thing->Below<FilmPlayer>()) grow = &effect.thing->Add<QueltVideoGrow>();
  if (grow) grow->Grow();
}

// As the elements themselves answer to it.
void ShowPicture(const Node& thing, bool close) {
  // An element with a view answers through the calls on that view. Other things have only
  // ViewImageOnClick, which can open a picture here, so closing does nothing for them.
  if (auto* view = thing.Get<RuntimeMadeObject>() ? thing.Get<NetView>() : nullptr) {
    view->view().calls.Run(close ? "RPC_MinimizeImage" : "RPC_GrowImage", {}, {.view = &view->view(), .play = true});
  } else if (auto* picture = close ? nullptr : thing.Below<ViewImageOnClick>()) {
    picture->Grow();
  }
}

void GrowImage(ScriptRun run, std::optional<Choice> action, Choice target, std::optional<Choice> audience) {
  const std::string word = MediaWord(action.value_or(Choice()));
  // A missing action becomes an empty word and so opens the picture.
  const bool close = word == "minimize" || word == "close" || word == "shrink";
  const Node* thing = run.Target(target, "Enlarge picture");
  if (!thing) return;
  const Audience reached = Reached(audience);
  auto* element = thing->Get<RuntimeMadeObject>();
  // Comes before the test for a networked thing, so people can be reached one by one even where
  // the room has no call to play.
  if (reached.IsPersonalFor(&run)) return ScriptEffects::Send("image", Payload(*thing, close), reached, &run);
  // Without an element or a networked view there is no call to play for the room, so the picture
  // is shown on this device alone.
  if (!element || !SceneTargets::Networked(thing)) return ShowPicture(*thing, close);
  // Latecomers see the last of the two.
  thing->Get<NetView>()->view().ForgetCalls(std::string(Calls::ByPlay) +
                                            (close ? "RPC_GrowImage" : "RPC_MinimizeImage"));
  // Played after the opposite call is forgotten: when an opened picture is closed, RPC_GrowImage
  // goes and RPC_MinimizeImage is what remains.
  element->Play(close ? "RPC_MinimizeImage" : "RPC_GrowImage");
}

void ApplyImage(const std::string& payload, const ScriptRun&) {
  const Effect effect = Read(payload);
  if (effect.thing) ShowPicture(*effect.thing, AsFlag(effect.value).value_or(false));
}

// Whether a thing is muted.
using Lasting = ScriptEffects::Lasting;

// The "media" effect also carries "play", "pause" and "stop", which give nothing here and so
// aren't taken for a mute state. ["k", "mute"] becomes {k, true}, and ["k", "unmute"] becomes {k,
// false}.
std::optional<Lasting::State> ReadMuted(const std::string& payload) {
  const auto parts = ReadJson(payload);
  if (!parts || !parts->is_array() || parts->size() < 2) return {};
  const std::string thing = AsText((*parts)[0]).value_or(""), action = AsText((*parts)[1]).value_or("");
  if (thing.empty() || (action != "mute" && action != "unmute")) return {};
  return Lasting::State{thing, action == "mute"};
}

std::string WriteMuted(const Lasting::State& state) {
  return WriteJson(Json::array({state.thing, state.on ? "mute" : "unmute"}));
}

}  // namespace

void RegisterMedia() {
  BlockCommandRegistry::Register("action_video_control_video", {"action", "target", "audience"}, &ControlVideo);
  BlockCommandRegistry::Register("audio_control_audio", {"action", "target", "audience"}, &ControlAudio);
  BlockCommandRegistry::Register("action_video_grow", {"action", "target", "audience"}, &GrowVideo);
  BlockCommandRegistry::Register("action_grow_image", {"action", "target", "audience"}, &GrowImage);
  // Films and sounds share one effect, since Control treats them alike and only the name it gives
  // to run.Target differs.
  ScriptEffects::Register("media", &ApplyMedia, {"action_video_control_video", "audio_control_audio"},
                          Lasting{"cn_fx_mute_", &ReadMuted, &WriteMuted});
  ScriptEffects::Register("video_grow", &ApplyVideoGrow, {"action_video_grow"});
  ScriptEffects::Register("image", &ApplyImage, {"action_grow_image"});
}
