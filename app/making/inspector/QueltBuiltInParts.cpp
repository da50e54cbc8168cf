/*
 * Defines the parts that an object can be given or rid of in the inspector, and registers them.
 * Each builder returns a PartDef whose functions say whether the part fits an object, whether it
 * is active, and how to turn it on and reset it. Parts with editable rows are wrapped by WithRows
 * or WithSwitches, which tie the page to the selection and refill it at each tick. Changes leave
 * by three roads: element properties, the edit state through Become or the rows, and messages told
 * to the object.
 */
#include "app/making/inspector/QueltBuiltInParts.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/inspector/PickUpTab.h"
#include "app/making/inspector/QueltObjectParts.h"
#include "app/making/inspector/StateSwitches.h"
#include "app/making/panels/ObjectKind.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/network/NetView.h"
#include "app/people/players/NameRotationFixer.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/models/AnimationDispatcher.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/ElementText.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "engine/physics/Body.h"

namespace Quelt::Creator {

using Kind = UI::QueltObjectKinds::Kind;
using State = Editing::EditObjectState;

namespace {

// AddMass clamps to this range, so a typed 0 becomes 0.01 and 500000 becomes 100000.
constexpr float Lightest = 0.01f, Heaviest = 100'000;  // kilograms

// An object without an edit target gets one shared default state, so callers can read it without
// asking first.
const State& StateOf(const RuntimeMadeObject& object) {
  static const State none;
  const auto* target = object.node().Get<QueltEditTarget>();
  return target ? target->State() : none;
}

// Not a place, a way, an area, a person or the building.
bool IsThing(const RuntimeMadeObject& object) {
  return !object.env && !object.isSceneEnvironment && !QueltRecords::StandsAlone(object);
}

bool IsMedia(const RuntimeMadeObject& object) {
  const Kind kind = KindOf(object);
  return kind == Kind::Video || kind == Kind::Audio || kind == Kind::Document;
}

bool Turns(const RuntimeMadeObject& object) {
  return IsThing(object) && KindOf(object) == Kind::Text && object.node().Get<NameRotationFixer>();
}

// Everything about how it behaves is one change, and one step of undo.
void Become(RuntimeMadeObject& object, const std::function<void(State&)>& change) {
  auto* target = object.node().Get<QueltEditTarget>();
  if (!target) return;
  // The change works on a copy, so the target goes from the old state to the finished new one in a
  // single ApplyState, with no half-changed state between.
  State state = target->State();
  change(state);
  // Listeners hear of it before the state is applied, and so can still see what was there before.
  RuntimeMadeObject::Changing.Get()(object);
  target->ApplyState(state);
}

// A page of rows that change all that is selected and has the part as well.
PartDef WithRows(PartDef part, std::function<void(SelectionRows&)> fill) {
  // Build and tick have to work on the same rows, also when the PartDef is copied, so both hold
  // them through one shared pointer. That also keeps the rows alive for the callbacks that fill
  // functions bind to them by reference.
  auto rows = std::make_shared<SelectionRows>();
  part.build = [rows, fill = std::move(fill), id = part.id](Node& page, RuntimeMadeObject& object) {
    // Begin comes first because the fill functions use the page and the object that it sets. The
    // test lets another selected object go along only if it has the role with this part's id; the
    // role is looked up at each call and not held.
    rows->Begin(page, object, [id](const RuntimeMadeObject& other) {
      const ObjectRole* role = QueltObjectRoles::Find(id);
      return role && QueltObjectRoles::Has(*role, other);
    });
    fill(*rows);
    rows->Fill();
  };
  part.tick = [rows](RuntimeMadeObject&) { rows->Fill(); };
  return part;
}

// The same where a row may switch off what the part is for. The page stays, so that one can switch it on again.
PartDef WithSwitches(PartDef part, const std::function<void(SelectionRows&)>& fill) {
  return WithRows(std::move(part), [fill, id = part.id](SelectionRows& rows) {
    // Set before the rows are made. Whatever a switch does, the thing is listed under this part
    // first, so the part does not vanish from the page when its last switch goes off. The noEntry
    // guard lives to the end of the lambda and so covers the List call.
    rows.changing = [id](RuntimeMadeObject& thing) {
      const QueltEditRecorder::Quietly noEntry;
      QueltObjectParts::List(thing, id, true);
    };
    fill(rows);
  });
}

PartDef Named(const char* id, const char* icon, const char* key, const char* category, int order) {
  // The other text keys grow from this one: parts.body gives parts.body.line and parts.body.words,
  // so a new part needs all three texts.
  const std::string title(key);
  return {.id = id,
          .icon = icon,
          .titleKey = title,
          .lineKey = title + ".line",
          .keywordsKey = title + ".words",
          .category = category,
          .order = order};
}

// ---- the parts

PartDef PickUp() {
  PartDef part = Named("pickup", "back_hand", "parts.pickup", "interaction", 2);
  part.used = true;
  part.fits = [](const RuntimeMadeObject& object) {
    return IsThing(object) && object.node().Get<ApiObjectGrabbable>() && KindOf(object) != Kind::Light;
  };
  part.active = [](const RuntimeMadeObject& object) {
    const auto* hold = object.node().Get<ApiObjectGrabbable>();
    return hold && hold->isGrabbable;
  };
  part.turnOn = [](RuntimeMadeObject& object) {
    object.Tell("RPC_Set_Object_Grabbable", true);
    QueltObjectParts::Props(object, [](QueltElementProps& props) { props.drops = true; });
  };
  // The message goes out only if the thing can be picked up now. The properties are put back in
  // either case, since they may hold values from earlier. The active function is captured by
  // value, so it has to be set above.
  part.reset = [active = part.active](RuntimeMadeObject& object) {
    if (active(object)) object.Tell("RPC_Set_Object_Grabbable", false);
    QueltObjectParts::Props(object, [](QueltElementProps& props) {
      props.own = false;
      props.returnAfter = -1;
      props.drops = false;
    });
  };
  return WithRows(std::move(part), &PickUpTab::Build);
}

void AddMass(SelectionRows& rows) {
  Box& row = CreatorUI::LabelledRow(rows.page(), "parts.body.mass", InspectorTab::LabelWidth, "parts.body.mass.tip");
  row.node().name = "Mass";
  rows.Number(row,
              {[](const SelectionRows::Thing& thing) {
                 // Without an element or a body the field reads 1, the same mass that a reset of
                 // this part gives.
                 const Body* body = thing.element ? thing.element->node().Get<Body>() : nullptr;
                 return body ? body->mass() : 1;
               },
               [&rows](float mass, bool) {
                 mass = std::clamp(mass, Lightest, Heaviest);
                 // Only the mass is replaced in the state of each thing; gravity and locks stay as
                 // they are on each.
                 rows.Edit([mass](State& state) { state.Physics = state.Physics.WithMass(mass); });
               }},
              "0.##", 90);
  CreatorUI::Label(row, "parts.body.kg", TextRole::BodySmall, ColorRole::TextSecondary);
}

PartDef Falling() {
  PartDef part = Named("body", "deployed_code", "parts.body", "physics", 1);
  part.fits = [](const RuntimeMadeObject& object) {
    const Kind kind = KindOf(object);
    return IsThing(object) && object.node().Get<Body>() && kind != Kind::Text && kind != Kind::Light;
  };
  // Either sign is enough: a thing without gravity that can still be pushed counts, and so does
  // one with gravity that is held in place. The fits function is copied into the lambda, so it has
  // to be assigned before this line.
  part.active = [fits = part.fits](const RuntimeMadeObject& object) {
    return fits(object) && (StateOf(object).Physics.UsesGravity || !object.isKinematic);
  };
  part.turnOn = [](RuntimeMadeObject& object) { object.Tell("RPC_Set_Object_Gravity", true); };
  part.reset = [](RuntimeMadeObject& object) {
    // All of it goes through one Become. Gravity and kinematic have to change together, because
    // either one left as it was could keep the part active.
    Become(object, [](State& state) {
      state.Physics.UsesGravity = false;
      state.Physics.IsKinematic = true;
      state.Physics.FrozenPosition = state.Physics.FrozenRotation = Editing::EditFrozenAxes::None;
      state.Physics = state.Physics.WithMass(1);
    });
  };
  return WithSwitches(std::move(part), [](SelectionRows& rows) {
    CreatorUI::Hint(rows.page(), "parts.body.hint");
    StateSwitches::Add(rows, StateSwitches::Falls, "parts.body.gravity.hint");
    StateSwitches::Add(rows, StateSwitches::StaysPut, "parts.body.kinematic.hint");
    AddMass(rows);
    CreatorUI::Overline(rows.page(), "parts.body.locks");
    StateSwitches::Add(rows, StateSwitches::KeepsPlace, "parts.body.freezePos.hint");
    StateSwitches::Add(rows, StateSwitches::KeepsDirection, "parts.body.freezeRot.hint");
  });
}

PartDef Facing() {
  PartDef part = Named("facing", "cached", "parts.facing", "look", 30);
  part.fits = &Turns;
  part.active = [](const RuntimeMadeObject& object) { return Turns(object) && !object.Props().fixedFacing; };
  // The property is the opposite of the part: fixedFacing true means that the text does not turn.
  // So turning the part on writes false, and resetting it writes true.
  const auto fix = [](bool fixed) {
    return [fixed](RuntimeMadeObject& object) {
      QueltObjectParts::Props(object, [fixed](QueltElementProps& props) { props.fixedFacing = fixed; });
    };
  };
  part.turnOn = fix(false);
  part.reset = fix(true);
  part.build = [](Node& page, RuntimeMadeObject&) { CreatorUI::Hint(page, "parts.facing.hint"); };
  return part;
}

// ---- the plate behind words

bool IsText(const RuntimeMadeObject& object) {
  return IsThing(object) && KindOf(object) == Kind::Text && object.node().Below<ElementText>();
}

std::string Written(const Color& colour) {
  // Two hex digits and the closing zero. The clamp keeps the number at 255 or below, so it fits.
  // An alpha of 0.2 becomes 51 and is written as 33 after the colour.
  char alpha[3];
  std::snprintf(alpha, sizeof alpha, "%02X", Numbers::RoundToInt(Clamp01(colour.a) * 255));
  return UI::QueltTheme::ToHex(colour) + alpha;
}

void AddPlateRows(SelectionRows& rows) {
  using Props = QueltElementProps;
  using Thing = SelectionRows::Thing;
  const auto metres = [](float value) {
    return QueltLoc::Get("parts.plate.metres", {UI::QueltNumbers::Say(value, "0.00")});
  };
  // To whole hundredths, as the label shows them: 0.237 is stored as 0.24.
  const auto round = [](float value) { return static_cast<float>(Numbers::Round(value * 100) / 100); };
  // Makes the reader and writer for one float of the plate. The inner lambdas outlive this
  // function, so they copy the field pointer and the rounding; a reference to either would dangle
  // once the rows are built.
  const auto size = [&](float Props::* field) {
    return SelectionRows::Value<float>{[field](const Thing& thing) { return thing.props.*field; },
                                       [&rows, field, round](float value, bool paced) {
                                         rows.Change([&](const Thing&, Props& props) { props.*field = round(value); },
                                                     paced);
                                       }};
  };
  // Asked again at each fill, so the rows below change places as soon as the choice does: padding
  // shows while the plate fits its words, width and height while it has a size of its own.
  const auto fits = [&rows] { return rows.props().plateFits; };
  CreatorUI::Hint(rows.page(), "parts.plate.hint");
  // The index follows the order of the two names: 0 fits the words, 1 is an own size. Hence the
  // negation when reading and the comparison with 0 when writing.
  rows.Choose("parts.plate.size", {"parts.plate.fits", "parts.plate.own"},
              {[](const Thing& thing) { return int{!thing.props.plateFits}; },
               [&rows](int chosen, bool) {
                 rows.Change([chosen](const Thing&, Props& props) { props.plateFits = chosen == 0; });
               }},
              "parts.plate.size.tip");
  rows.Only(rows.Slide("parts.plate.pad", 0, 0.5f, metres, size(&Props::platePad), "parts.plate.pad.tip"), fits);
  for (auto [key, field] :
       {std::pair("parts.plate.width", &Props::plateWidth), {"parts.plate.height", &Props::plateHeight}})
    rows.Only(rows.Slide(key, 0.05f, 10, metres, size(field)), [fits] { return !fits(); });
  // Colour and opacity are one value.
  rows.Paint("parts.plate.colour", {[](const Thing& thing) { return thing.props.PlateTint().WithAlpha(1); },
                                    [&rows](const Color& colour, bool paced) {
                                      rows.Change(
                                          [&](const Thing&, Props& props) {
                                            // The opacity comes from each thing's own tint, not
                                            // from the picker, which is shown a colour of full
                                            // alpha. Several plates painted at once thus keep
                                            // their different opacities.
                                            props.plateColour = Written(colour.WithAlpha(props.PlateTint().a));
                                          },
                                          paced);
                                    }});
  rows.Slide("parts.plate.opacity", 0.05f, 1, &UI::QueltNumbers::Percent,
             {[](const Thing& thing) { return thing.props.PlateTint().a; },
              [&rows, round](float alpha, bool paced) {
                rows.Change(
                    [&](const Thing&, Props& props) {
                      // The reverse of the colour row: the new alpha is joined to each thing's own
                      // colour.
                      props.plateColour = Written(props.PlateTint().WithAlpha(round(alpha)));
                    },
                    paced);
              }});
  rows.Slide("parts.plate.round", 0, 1, &UI::QueltNumbers::Percent, size(&Props::plateRound), "parts.plate.round.tip");
}

PartDef Plate() {
  PartDef part = Named("plate", "crop_square", "parts.plate", "look", 31);
  part.fits = &IsText;
  part.active = [](const RuntimeMadeObject& object) { return IsText(object) && object.Props().plate; };
  part.turnOn = [](RuntimeMadeObject& object) {
    QueltObjectParts::Props(object, [](QueltElementProps& props) { props.plate = true; });
  };
  part.reset = [](RuntimeMadeObject& object) {
    QueltObjectParts::Props(object, [](QueltElementProps& props) { props.ResetPlate(); });
  };
  return WithRows(std::move(part), &AddPlateRows);
}

// On all devices, and for those who come later.
void Animate(RuntimeMadeObject& object, const char* action, const std::string& name) {
  // The message is told only where AskRoom returns false, so one press does not go out by both
  // ways.
  if (!AnimationDispatcher::AskRoom(object.node(), action, name))
    object.Tell("RPC_Animation_Command", std::string(action), name);
}

void BuildAnimation(Node& page, RuntimeMadeObject& object) {
  const std::vector<std::string> names = AnimationDispatcher::Names(object.node());
  CreatorUI::Hint(page, names.empty() ? "parts.animation.none" : "parts.animation.hint");
  // The clamp further down relies on this return: with no names its upper bound would be -1, below
  // the lower one.
  if (names.empty()) return;
  Box& row = CreatorUI::Row(page, "Animation", 12, 38);
  DropDown& list = CreatorUI::Dropdown(row, names, 0, {});
  const auto press = [&](const char* name, const char* icon, const char* tip, const char* action) {
    CreatorUI::IconButton(row, name, icon, tip,
                          Action<>(&object,
                                   [&list, &object, names, action] {
                                     // The list's value is kept within the names copied when the
                                     // page was built, so with three names a value of -1 picks the
                                     // first and 5 picks the third.
                                     const int last = static_cast<int>(names.size()) - 1;
                                     Animate(object, action,
                                             names[static_cast<size_t>(std::clamp(list.value(), 0, last))]);
                                   }),
                          ControlSize::Medium, ButtonVariant::Secondary);
  };
  press("Play", "play_arrow", "object.animPlay", "start");
  press("Stop", "stop", "object.animStop", "stop");
}

PartDef Animation() {
  PartDef part = Named("animation", "animation", "parts.animation", "look", 32);
  part.fits = [](const RuntimeMadeObject& object) {
    return IsThing(object) && AnimationDispatcher::HasAny(object.node());
  };
  part.reset = [](RuntimeMadeObject& object) {
    // Each name is stopped in turn, as nothing here tells which of them is playing.
    for (const std::string& name : AnimationDispatcher::Names(object.node())) Animate(object, "stop", name);
  };
  part.build = &BuildAnimation;
  part.said = [](const RuntimeMadeObject& object) {
    // One name to a line, so a different list of animations gives a different text.
    return Text::Join(AnimationDispatcher::Names(object.node()), "\n");
  };
  return part;
}

PartDef PlayButtons() {
  PartDef part = Named("playButtons", "play_circle", "parts.buttons", "look", 34);
  part.fits = &IsMedia;
  part.active = [](const RuntimeMadeObject& object) {
    const QueltElementProps& props = object.Props();
    // Playing on a click counts only for audio, the one kind whose page has a row for it. On a
    // video with clickPlay set but no buttons, the part is not active.
    return IsMedia(object) && (props.buttons || (KindOf(object) == Kind::Audio && props.clickPlay));
  };
  part.turnOn = [](RuntimeMadeObject& object) {
    QueltObjectParts::Props(object, [](QueltElementProps& props) { props.buttons = true; });
  };
  part.reset = [](RuntimeMadeObject& object) {
    // Both are cleared, since for audio either one alone would keep the part active.
    QueltObjectParts::Props(object, [](QueltElementProps& props) { props.buttons = props.clickPlay = false; });
  };
  return WithSwitches(std::move(part), [](SelectionRows& rows) {
    // Taken once, when the page is filled, from the object that Begin has set. It decides the hint
    // and whether the click row exists at all.
    const Kind kind = KindOf(*rows.object());
    CreatorUI::Hint(rows.page(), kind == Kind::Document ? "parts.buttons.hint.document" : "parts.buttons.hint");
    rows.Turn("look.buttons", rows.Of(&QueltElementProps::buttons), {}, "look.buttons.tip");
    if (kind == Kind::Audio)
      rows.Turn("look.clickPlay", rows.Of(&QueltElementProps::clickPlay), "parts.buttons.clickPlay.hint");
  });
}

PartDef Locked() {
  PartDef part = Named("locked", "lock", "parts.locked", "scene", 50);
  part.fits = [](const RuntimeMadeObject& object) {
    // Wider than IsThing: records that stand alone may be locked too, as long as they have an edit
    // target.
    return object.node().Get<QueltEditTarget>() && !object.env && !object.isSceneEnvironment;
  };
  part.active = [](const RuntimeMadeObject& object) { return object.Props().locked; };
  part.turnOn = [](RuntimeMadeObject& object) {
    QueltObjectParts::Props(object, [](QueltElementProps& props) { props.locked = true; });
  };
  part.reset = [](RuntimeMadeObject& object) {
    // The locked axes go as well, though active looks only at the full lock.
    QueltObjectParts::Props(object, [](QueltElementProps& props) {
      props.locked = false;
      props.lockedAxes = 0;
    });
  };
  return WithSwitches(std::move(part), [](SelectionRows& rows) {
    CreatorUI::Hint(rows.page(), "parts.locked.hint");
    rows.Turn("parts.locked.on", rows.Of(&QueltElementProps::locked), {}, "parts.locked.on.tip");
  });
}

// Points keep this in a block of their own.
bool IsArrival(const RuntimeMadeObject& object) {
  const auto point = QueltRecords::Read(object, "point");
  // A point without the flag, or with something there that is no flag, counts as no arrival.
  return point && AsFlag(PartOf(*point, "spawn")).value_or(false);
}

void LetArrive(RuntimeMadeObject& object, bool on) {
  Json properties = QueltBlob::Parse(object.CurrentProps());
  // Nothing is written for properties that are no JSON object, for an object without a point
  // block, or where the answer is already the one asked for.
  if (!properties.is_object() || !properties.contains("point") || IsArrival(object) == on) return;
  // The flag stands in two places that have to agree. Switching off turns point.spawn to false but
  // removes the outer spawnpoint: a point with both set ends as a block with spawn false and no
  // outer key. Setting only one would leave readers of the other with the old answer.
  properties["point"]["spawn"] = on;
  if (on)
    properties["spawnpoint"] = true;
  else
    properties.erase("spawnpoint");
  object.SetElementBlob(QueltBlob::Write(properties));
}

PartDef Arrival() {
  PartDef part = Named("spawn", "person_pin_circle", "parts.spawn", "scene", 52);
  part.fits = [](const RuntimeMadeObject& object) { return QueltRecords::Read(object, "point").has_value(); };
  part.active = &IsArrival;
  part.turnOn = [](RuntimeMadeObject& object) { LetArrive(object, true); };
  part.reset = [](RuntimeMadeObject& object) { LetArrive(object, false); };
  part.build = [](Node& page, RuntimeMadeObject&) { CreatorUI::Hint(page, "paths.point.spawn.hint"); };
  return part;
}

}  // namespace

void QueltBuiltInParts::Register() {
  // The builders run here, one after another. The sequence need not follow the order numbers,
  // which each part carries itself: the pick-up part has 2 and comes before the falling one with
  // 1. A new builder has to be added to this list to be defined.
  for (PartDef (*part)() : {&PickUp, &Falling, &Facing, &Plate, &Animation, &PlayButtons, &Locked, &Arrival})
    QueltObjectParts::Define(part());
}

}  // namespace Quelt::Creator
