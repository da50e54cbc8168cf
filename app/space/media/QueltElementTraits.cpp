/*
 * Brings an element into line with its properties and keeps it there. New properties arrive
 * through Adopt, from the element itself, from a text or from a remote colour change; Adopt stores
 * them, dresses the element and then tells the listeners. Wear runs again when content is built
 * and every quarter of a second, so each step has to be cheap and harmless when repeated. Remote
 * calls for films and sounds enter here too and are passed to the ElementMedia base.
 */
#include "app/space/media/QueltElementTraits.h"

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/players/NameRotationFixer.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/looks/QueltPaint.h"
#include "app/space/looks/QueltTextPlate.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/physics/DropsWhenFree.h"
#include "app/space/physics/QueltHull.h"
#include "app/space/physics/QueltReturnHome.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "base/Random.h"
#include "engine/physics/Collider.h"
#include "engine/render/Light.h"
#include "engine/scene/Clock.h"

void QueltElementTraits::Apply(Node& element, std::string_view properties) {
  element.Need<QueltElementTraits>().Adopt(QueltElementProps::Read(properties));
}

void QueltElementTraits::Adopt(QueltElementProps props) {
  Props = std::move(props);
  Wear();
  // Comes after Wear, so that listeners find the element already dressed.
  Adopted.Get()(*this);
}

// Elements take turns.
void QueltElementTraits::OnCreate() {
  // A random first delay of up to a quarter of a second spreads the checks of many elements over
  // different frames.
  nextCheck_ = Clock::RealTime() + CheckSeconds * Random::Shared().Unit();
  auto* element = node().Get<RuntimeMadeObject>();
  // A node that isn't a RuntimeMadeObject gets no events or remote calls, but OnLateFrame still
  // dresses it.
  if (!element) return;
  element->PropsChanged.Listen(this, &QueltElementTraits::WearElement);
  element->ContentBuilt.Listen(this, &QueltElementTraits::Wear);
  if (auto* view = node().Get<NetView>()) {
    view->view().calls.Add("RPC_ChangeMaterialsColors", this, &QueltElementTraits::RPC_ChangeMaterialsColors);
    view->view().calls.Add("RPC_Media_Command", this, &QueltElementTraits::RPC_Media_Command);
    // Callers name these methods by text, as TellReturned does below, so a new name has to be
    // changed in both places.
    view->view().calls.Add("RPC_Set_Media_State", this, &QueltElementTraits::RPC_Set_Media_State);
  }
}

void QueltElementTraits::WearElement() { Adopt(node().Get<RuntimeMadeObject>()->Props()); }

// Only a coat over its settings, until somebody changes those.
void QueltElementTraits::RPC_ChangeMaterialsColors(float r, float g, float b, float a) {
  // Works on a copy and leaves the RuntimeMadeObject's own properties alone. When those change,
  // WearElement adopts them and the coat is gone.
  QueltElementProps props = Props;
  props.SetPaint({r, g, b, a});
  Adopt(std::move(props));
}

void QueltElementTraits::RPC_Media_Command(const std::string& action) {
  if (action == "Play" || action == "Resume") return Run(true);
  if (action == "Pause") return Run(false);
  if (action == "Stop") return StopHere();
  // Muting sets the gain for this player and lets the film run on. Other words are ignored.
  if (action == "Mute" || action == "Unmute") SetLocalGain(action == "Mute" ? 0 : 1);
}

void QueltElementTraits::RPC_Set_Media_State(bool playing, float seconds, const SentBy& by) {
  // With the audience "me", each player's film runs by itself, whatever the others send.
  if (Props.audience != "me") JoinOthers(playing, seconds, by.seconds());
}

void QueltElementTraits::TellReturned(const RoomPlayer& player) {
  const auto* net = node().Get<NetView>();
  // Sent only for the audience "room", and only if somebody has touched the film or sound:
  // otherwise there is nothing to catch up with.
  if (net && net->id() && Props.audience == "room" && Ready() && WasTouched())
    net->view().CallOne(player, "RPC_Set_Media_State", Running(), static_cast<float>(Position()));
}

void QueltElementTraits::OnLateFrame() {
  if (Clock::RealTime() < nextCheck_) return;
  nextCheck_ = Clock::RealTime() + CheckSeconds;
  Wear();
}

// Each of these changes only what differs: mostly nothing.
void QueltElementTraits::Wear() {
  // Runs four times a second on each element, so a step that does heavy work must first find out
  // whether something differs, as WearPicture and WearDetail do.
  QueltPaint::Apply(node(), Props);
  WearWords();
  WearPicture();
  WearLamps();
  WearMedia();
  WearDetail();
  WearFacing();
  QueltHull::Apply(node(), Props);
  QueltReturnHome::Apply(node(), Props);
  DropsWhenFree::Apply(node(), Props);
  // Each player has one of their own: what one does to it, the others don't see.
  if (auto* pose = node().Get<QueltNetworkTransform>()) pose->Personal = Props.own;
}

void QueltElementTraits::WearWords() {
  const auto& texts = Content().texts;
  const auto* element = node().Get<RuntimeMadeObject>();
  // Labels of arrival points are for makers, not for visitors.
  const bool read = !Props.spawnpoint && !(element && QueltRecords::HidesWords(*element));
  for (const auto& text : texts) {
    text->label->node().SetActive(read);
    // A size of 0, like an empty colour, means that nothing was set, and the text keeps what it
    // has.
    if (Props.size > 0) text->SetSize(Props.size);
    if (!Props.colour.empty()) text->SetColor(Props.Words());
  }
  QueltTextPlate::Apply(node(), Props, texts.empty() ? nullptr : texts[0].Get());
}

void QueltElementTraits::WearPicture() {
  const ElementParts& parts = Content();
  if (!parts.picture) return;
  // A reach of -1 stands for a picture that doesn't grow: it was not asked to, or it isn't flat.
  if (parts.viewer) parts.viewer->SetReach(Props.grow && Props.IsFlat() ? Props.reach : -1);
  // An order of 5 is cut to 1 and gives 10, and -3 gives -10, so three layers are possible: -10, 0
  // and 10.
  parts.picture->order = std::clamp(Props.drawOrder, -1, 1) * 10;
  // Wear says whether the frame changed something; if not, the colliders needn't be gathered
  // again.
  if (!frame_->Wear(*parts.picture, Props)) return;
  // The element's colliders have another shape now.
  auto* element = node().Get<RuntimeMadeObject>();
  if (element && parts.picture->node().Get<Collider>()) element->ChildRec().Forget();
}

void QueltElementTraits::Light(std::optional<bool> on) {
  // None and off are different values here: going from off to none hands the lamps back to
  // lightOff.
  if (std::exchange(*lit_, on) != on) WearLamps();
}

void QueltElementTraits::WearLamps() {
  for (const auto& light : Content().lamps) {
    if (Props.lightRange > 0) light->range = Props.lightRange;
    // A choice made during play wins over the setting; without one, lightOff decides.
    light->SetEnabled(lit_->value_or(!Props.lightOff));
    light->soft = Props.lightSoft;
  }
}

void QueltElementTraits::WearDetail() {
  // The size of the tree serves as a sign of new content. If it grows from 5 nodes to 8, the
  // renderers are set again, so that late parts get full detail too. With the setting off it is 0,
  // and an element that never had full detail is left alone.
  int tree = Props.fullDetail ? node().TreeSize() : 0;
  if (std::exchange(*detailed_, tree) == tree) return;
  for (Renderer* renderer : node().AllBelow<Renderer>()) renderer->forcedLevel = Props.fullDetail ? 0 : -1;
}

void QueltElementTraits::WearFacing() {
  auto* turner = node().Get<NameRotationFixer>();
  // The turner has to run exactly when the facing isn't fixed, so if the two values differ, all is
  // as it should be.
  if (!turner || turner->enabled() != Props.fixedFacing) return;
  turner->SetEnabled(!Props.fixedFacing);
  // The turner may have left the first child at an angle; fixed facing begins from no rotation.
  if (Props.fixedFacing && !node().children().empty()) node().children()[0]->SetLocalRotation({});
}
