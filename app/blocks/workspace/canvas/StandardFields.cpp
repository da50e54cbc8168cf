/*
 * Holds the fields that stand in the inputs of blocks: one for typed numbers and words, one for
 * choices from a list, and two special kinds of choice, for audiences and colours. Suits tells
 * from a parameter's definition whether a field fits it. Width lays out the word and keeps it in
 * word_, which Paint then draws, so Width has to run first. Options is the base of the choice
 * fields: First, Fitting, Press and the check for missing names read it, so an override changes
 * them all.
 */
#include "app/blocks/workspace/canvas/StandardFields.h"

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockText.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/workspace/canvas/BlockStack.h"
#include "app/blocks/workspace/canvas/CobbleDropdownPopup.h"
#include "app/blocks/workspace/canvas/FieldTyping.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/blocks/world/ScriptColours.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"

using Quelt::UI::QueltLoc;
using T = CobbleTheme;

namespace {

// Null for static dropdowns, which callers take as a sign to use the parameter's own options and
// texts.
const DropdownList* ListOf(const ParameterDefinition& asked) {
  return asked.type == ParameterType::DynamicDropdown ? DynamicDropdownRegistry::Get(asked.dynamicProviderKey)
                                                      : nullptr;
}

}  // namespace

// ---- typed

bool TypedField::Suits(const BlockDefinition&, const ParameterDefinition& asked) {
  return asked.type == ParameterType::Float || asked.type == ParameterType::Int ||
         asked.type == ParameterType::String || asked.type == ParameterType::VariableValue;
}

bool TypedField::TakesWords() const {
  ParameterType type = input().parameter->type;
  return type == ParameterType::String || type == ParameterType::VariableValue;
}

// The stored number keeps its \".\" and only the reading changes: 1.5 shows as 1,5 where the point
// is a comma.
std::string TypedField::Shown() const {
  return TakesWords() ? value() : Text::Replace(value(), ".", Quelt::UI::QueltNumbers::Shown().point);
}

float TypedField::Width() const {
  float most = TakesWords() ? T::TextMaxWidth : T::DropdownMaxWidth;
  // Named with its class, so that a subclass which overrides Shown doesn't change what is measured
  // and drawn here.
  word_ = BlockWord::Of(TypedField::Shown(), BlockWord::InField, most - 2 * T::FieldPadX);
  return std::max(word_->size().x + 2 * T::FieldPadX, T::FieldMinWidth);
}

void TypedField::Paint(const BlockPen& pen, const Rect& area) const {
  pen.Pill(area, T::FieldBg);
  // While someone types here only the pill is drawn, without the old word.
  if (FieldTyping::IsOn(*this) || !word_) return;
  pen.Word(word_, {area.center().x - word_->size().x / 2, area.center().y}, T::TextOnField());
}

void TypedField::Press() { FieldTyping::Begin(*this); }

// ---- picked

bool ChoiceField::Suits(const BlockDefinition&, const ParameterDefinition& asked) {
  return asked.type == ParameterType::StaticDropdown || asked.type == ParameterType::DynamicDropdown;
}

std::vector<ChoiceField::Option> ChoiceField::Options() const {
  std::vector<Option> options;
  const ParameterDefinition& asked = *input().parameter;
  const DropdownList* list = ListOf(asked);
  std::vector<std::string> values = asked.staticOptions;
  // A list that depends on another input wins over a plain one, and the static options stay only
  // if the list offers neither.
  if (list && list->optionsFor) {
    values = list->optionsFor(Linked());
  } else if (list && list->options) {
    values = list->options();
  }
  for (std::string& value : values) {
    // Lists of objects hand out what people read, and the key to store is derived from it. In
    // other lists the entry itself is stored and Say makes the words.
    if (list && list->ofObjects)
      options.push_back({ObjectSelectorRegistry::KeyOf(value), value});
    else
      options.push_back({value, Say(value)});
  }
  // The empty choice is added last, after the values have been turned into options, so it gets its
  // own words.
  if (asked.empty != ParameterDefinition::Empty::Never)
    options.insert(asked.empty == ParameterDefinition::Empty::First ? options.begin() : options.end(), {"", Nothing()});
  return options;
}

std::string ChoiceField::Linked() const {
  const std::string& name = input().parameter->linkedDropdownName;
  // A parameter that names no linked input depends on the one called \"target\". If the block has
  // no such input, the result is empty.
  const BlockSlot* other = block().Input(name.empty() ? "target" : name);
  return other ? other->value : "";
}

std::string ChoiceField::Nothing() const {
  return BlockText::Nothing(block().definition->blockId, input().parameter->paramName);
}

std::string ChoiceField::First() const {
  std::vector<Option> options = Options();
  // If the list is empty or begins with the empty choice, the input starts out empty.
  if (options.empty() || options.front().value.empty()) return "";
  // "When the cube meets the cube" would never happen.
  const std::string& list = input().parameter->dynamicProviderKey;
  // An option is beside this one if another input of the block, fed by the same list, already
  // holds it.
  const auto isBeside = [&](const Option& option) {
    return std::ranges::any_of(block().inputs, [&](const BlockSlot& other) {
      return !list.empty() && other.parameter->dynamicProviderKey == list && &other != &input() &&
             other.value == option.value;
    });
  };
  // Taken options go only if another remains. With cube and ball on offer and cube in the other
  // input, ball is left; with cube alone, cube stays and may stand twice. So the list isn't empty
  // when front() is read below.
  if (!std::ranges::all_of(options, isBeside)) std::erase_if(options, isBeside);
  // People often give several commands to the same thing, so the last one chosen is offered.
  const bool there = !Lately().empty() && std::ranges::find(options, Lately(), &Option::value) != options.end();
  return there ? Lately() : options.front().value;
}

std::string ChoiceField::Say(const std::string& value) const {
  const DropdownList* list = ListOf(*input().parameter);
  const std::string& id = block().definition->blockId;
  // The most specific wording wins: sayFor knows the linked choice, say knows the block. Without
  // either, entries of a list are shown as they are, apart from \"valid_keys\", which is worded by
  // BlockText like the static options.
  if (list && list->sayFor) return list->sayFor(value, Linked());
  if (list && list->say) return list->say(value, id);
  return list && input().parameter->dynamicProviderKey != "valid_keys" ? value : BlockText::Option(value, id);
}

// The list has names that people gave, and this one is no longer among them. It stays: there may be one again.
bool ChoiceField::IsGone(const DropdownList* list) const {
  // Only a list with plain options and no wording of its own can lose a name. For all others the
  // value counts as present.
  if (!list || !list->options || list->say || input().parameter->dynamicProviderKey == "valid_keys") return false;
  const std::vector<Option> options = Options();
  return std::ranges::find(options, value(), &Option::value) == options.end();
}

std::string ChoiceField::Shown() const {
  if (value().empty()) return Nothing();
  const DropdownList* list = ListOf(*input().parameter);
  if (!list || !list->ofObjects) return IsGone(list) ? QueltLoc::Get("flow.missingName", {value()}) : Say(value());
  // An object is stored by its key, so its label is looked up anew each time, and a key that finds
  // nothing reads as missing.
  const Node* thing = ObjectSelectorRegistry::GetObject(value());
  return thing ? ObjectSelectorRegistry::LabelOf(thing) : QueltLoc::Get("flow.missingObject");
}

// The choices depend on another input: the things of a list, the animations of a thing.
std::string ChoiceField::Fitting() const {
  const DropdownList* list = ListOf(*input().parameter);
  // Only a list with optionsFor can stop fitting when the linked input changes. A value that is no
  // longer offered gives way to the first option, but an empty list leaves it alone.
  // Workspace::SetValue relies on this reading the new linked value from the block.
  if (!list || !list->optionsFor) return value();
  std::vector<Option> options = Options();
  bool there = options.empty() || std::ranges::find(options, value(), &Option::value) != options.end();
  return there ? value() : options.front().value;
}

float ChoiceField::Width() const {
  constexpr float Room = 2 * T::FieldPadX + 6 + T::DropdownArrow;
  // Everything beside the word is taken off its limit and added again for the field. A Before() of
  // 22 thus shortens the longest word by 22 and doesn't push the field past DropdownMaxWidth.
  word_ = BlockWord::Of(Shown(), BlockWord::InField, T::DropdownMaxWidth - Room - Before());
  return std::max(word_->size().x + Room + Before(), T::DropdownMinWidth);
}

void ChoiceField::Paint(const BlockPen& pen, const Rect& area) const {
  pen.Pill(area, T::Secondary(pen.block));
  pen.Word(word_, {area.x + T::FieldPadX + Before(), area.center().y}, T::TextOnBlock);
  pen.Icon("expand_more", {area.right() - T::FieldPadX - T::DropdownArrow / 2, area.center().y}, 18, T::TextOnBlock);
}

std::optional<ChoiceField::Maker> ChoiceField::MakerOf(std::string_view list) {
  // Registered makers come first; toolFor is asked only about other lists, and may be unset.
  const auto known = makers->find(list);
  if (known != makers->end()) return known->second;
  return *toolFor ? (*toolFor)(list) : std::nullopt;
}

void ChoiceField::Press() {
  std::vector<Option> options = Options();
  std::vector<std::string> words;
  int chosen = -1;
  for (size_t i = 0; i < options.size(); ++i) {
    words.push_back(options[i].words);
    // An equal value always takes the mark, even from an earlier row that matched by its words.
    // Words count only while no row is marked.
    if (options[i].value == value() || (chosen < 0 && options[i].words == Shown())) chosen = static_cast<int>(i);
  }
  // Also true for a list with no options at all. Only then are a maker and the hint for an empty
  // list offered.
  const bool nothing = std::ranges::all_of(options, [](const Option& option) { return option.value.empty(); });
  const std::string &list = input().parameter->dynamicProviderKey, nothingKey = "flow.empty." + list;
  const std::optional<Maker> maker = nothing ? MakerOf(list) : std::nullopt;
  if (maker) {
    const std::string label = QueltLoc::Get(maker->labelKey);
    words.push_back(maker->opens ? QueltLoc::Get("flow.empty.open", {label}) : label);
  }
  // Keeps its own copy of the options, so an index means the same row even if the list changes
  // while the popup is open. The maker's row comes after them: with one empty option, index 0
  // chooses it and index 1 makes something.
  const auto pick = [this, options, make = maker ? maker->make : Action<>()](int index) {
    if (const auto at = static_cast<size_t>(index); at < options.size()) return Choose(options[at].value);
    make();
  };
  CobbleDropdownPopup::Open(Cover(), words, chosen, block().color(), this, {this, pick},
                            nothing ? QueltLoc::Get(QueltLoc::Exists(nothingKey) ? nothingKey : "flow.empty") : "");
}

// ---- people

bool AudienceField::Suits(const BlockDefinition&, const ParameterDefinition& asked) {
  return asked.dynamicProviderKey.starts_with("audience.");
}

std::vector<ChoiceField::Option> AudienceField::Options() const {
  std::vector<Option> options = ChoiceField::Options();
  const std::string causer = Audience::TriggeringPlayer.Write();
  const BlockStack* script = block().stack.Get();
  const bool nobody = script && script->blocks.front()->definition->cause == BlockDefinition::Cause::Nobody;
  // The first block of the stack is the event. If nobody causes it, the causer is left out, unless
  // it is the present value: that one stays so that the popup can still mark it.
  if (nobody && value() != causer) std::erase_if(options, [&](const Option& option) { return option.value == causer; });
  return options;
}

std::string AudienceField::Below(const BlockDefinition& event) const {
  // Under an event that somebody causes, the value stays. Under others, only the triggering player
  // is replaced, by everyone.
  const bool caused = event.cause == BlockDefinition::Cause::Somebody;
  return caused || value() != Audience::TriggeringPlayer.Write() ? value() : Audience::Everyone.Write();
}

// ---- colours

bool ColourField::Suits(const BlockDefinition&, const ParameterDefinition& asked) {
  // The check for an empty list is needed because all_of is true for one, and a dropdown without
  // options would pass as colours.
  return asked.type == ParameterType::StaticDropdown && !asked.staticOptions.empty() &&
         std::ranges::all_of(asked.staticOptions,
                             [](const std::string& name) { return ScriptColours::Of(name).has_value(); });
}

void ColourField::Paint(const BlockPen& pen, const Rect& area) const {
  ChoiceField::Paint(pen, area);
  // The dot is 16 wide and the words start 22 after the same padding, which leaves 6 between them.
  // A value that is no known colour shows just the edge.
  Rect dot{area.x + T::FieldPadX, area.center().y - 8, 16, 16};
  if (auto colour = ScriptColours::Of(value())) pen.Pill(dot, *colour);
  pen.Edge(dot, {1, 1, 1, 0.8f}, 1.5f);
}
