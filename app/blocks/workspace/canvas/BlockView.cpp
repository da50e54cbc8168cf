/*
 * Turns document blocks into views and back, and works out where the parts of a block stand. Build
 * makes the items and inputs from a definition's template or from a variable; ReadOne then fills
 * in values, nested blocks and folding, and Write gives back the shape that Read expects. Layout
 * takes two passes: Measure sizes inner blocks before the outer ones that need their sizes, then
 * Place hands corners down from the outside in. Touch clears the measured mark up through the
 * owners, so that a change deep inside reaches the blocks around it. Folding swaps the items for
 * one line while unfolded_ keeps the real ones.
 */
#include "app/blocks/workspace/canvas/BlockView.h"

#include <set>

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockParameters.h"
#include "app/blocks/language/BlockText.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/pages/DocMutator.h"
#include "app/blocks/workspace/canvas/BlockStack.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Random.h"
#include "base/Text.h"

using T = CobbleTheme;

namespace {

// Knows gives up beyond this depth. Read runs it before ReadOne walks the same tree, so this also
// bounds that recursion.
constexpr int MostNesting = 200;
constexpr std::string_view VariableBlock = "variables_custom_";  // and its kind
// SetFolded keeps this up to date and ReadOne looks here, so a block that is read again under the
// same guid comes back folded.
PerRun<std::set<std::string>> folds;  // by their guids: a page is built anew whenever others write it

// Blocks that show a variable stand in no catalogue.
// `stored`: what it was, where the variable isn't known any more.
const BlockDefinition& VariableDefinition(const Variable* variable, std::string_view stored = {}) {
  static PerRun<std::map<std::string, Own<BlockDefinition>, std::less<>>> made;
  // The variable's type is used as an index into this table, so the order must follow the values
  // of that enum.
  constexpr std::pair<std::string_view, std::string_view> kinds[] = {
      {"float", "Number"}, {"int", "Number"}, {"bool", "Boolean"}, {"string", "String"}};
  // Stays the number kind when a lost variable's stored type matches none of the four.
  const auto* kind = &kinds[0];
  for (const auto& each : kinds) {
    const bool is = variable ? &each == &kinds[static_cast<size_t>(variable->Type)]
                             : stored == std::string(VariableBlock) + std::string(each.first);
    if (is) kind = &each;
  }
  // One definition is made per kind and then shared by the blocks of that kind.
  Own<BlockDefinition>& definition = (*made)[std::string(kind->first)];
  if (!definition) {
    definition = Make<BlockDefinition>();
    definition->blockId = std::string(VariableBlock) + std::string(kind->first);
    definition->connection = Connection::None;
    definition->output = kind->second;
    definition->useColor = true;
    definition->blockColor = Color::Hex(0xAC5E4D);
    for (const auto& category : BlockCatalog::Categories()) {
      if (category->categoryName == "Variables") definition->category = category;
    }
  }
  // Done on each call, not only when the definition is made, so that a later change of the
  // category's colour still arrives here.
  if (definition->category) definition->blockColor = definition->category->color;
  return *definition;
}

std::string ValueOf(const Variable& variable) {
  if (variable.Type == ::VariableType::Bool)
    return Quelt::UI::QueltLoc::Get(variable.Bool() ? "flow.bool.true" : "flow.bool.false");
  return variable.Type == ::VariableType::Float ? Quelt::UI::QueltNumbers::Say(variable.Float(), "0.##")
                                                : variable.AsText();
}

bool IsNumber(ParameterType type) { return type == ParameterType::Float || type == ParameterType::Int; }

// What is set to a number variable was once kept beside what is set to any other.
constexpr const char* Numeric = "value_numeric";
// Decides which value wins when a document may hold both: the numeric one, if it is there and the
// variable is a number or can't be resolved. No variable argument counts as unresolved.
bool CountsNumeric(const BlockArguments& arguments) {
  if (arguments.find(Numeric) == arguments.end()) return false;
  const auto name = arguments.find("variable");
  const Variable* variable =
      name == arguments.end() ? nullptr : VariableLabel::Resolve(BlockValues::ToText(name->second.literal), nullptr);
  return !variable || variable->Type == ::VariableType::Float || variable->Type == ::VariableType::Int;
}

// As documents hold it.
Json Stored(const BlockSlot& input) {
  if (!IsNumber(input.parameter->type)) return input.value;
  // The digits that were typed, not those of the nearest float.
  const std::optional<double> exact = Numbers::ParseDouble(Text::Replace(Text::Trim(input.value), ",", "."));
  const double number = exact ? *exact : Quelt::UI::QueltNumbers::Parse(input.value);
  // Whole numbers within 32 bits are written without a fraction: "3,0" becomes 3.0 and is stored
  // as the integer 3, while "2,5" stays 2.5 and 2147483648 stays a double.
  if (number == std::floor(number) && std::abs(number) < 2147483648.0) return static_cast<int64_t>(number);
  return number;
}

// A comma belongs to what stands before it.
bool IsComma(const BlockView::Item& item) { return item.kind == BlockView::Item::Word && item.word->text() == ","; }
// Flow uses this both to add up a row's width and to place its items; the two must agree or items
// would run past the measured edge.
float GapBefore(const BlockView::Item& item) { return IsComma(item) ? 1 : T::BlockItemSpacing; }

}  // namespace

std::string BlockSlot::Socket() const { return Text::Lower(parameter->paramName); }

std::string BlockView::NewGuid() { return Secure::HexId().substr(0, 12); }

BlockView::BlockView(const BlockDefinition& made) : definition(&made), Guid(NewGuid()) { Build(); }

Own<BlockView> BlockView::New(const BlockDefinition& definition) {
  auto view = Make<BlockView>(definition);
  // The constructor has put the defaults in already; a parameter's own starting value replaces
  // them only where there is one.
  for (BlockSlot& input : view->inputs) {
    if (!input.parameter->begins.empty()) input.value = input.parameter->begins;
  }
  return view;
}

Own<BlockView> BlockView::OfVariable(const Variable& variable) {
  auto view = Make<BlockView>(VariableDefinition(&variable));
  view->VariableKey = VariableLabel::Of(variable);
  // The constructor built the items while the key was still empty. Only this second run shows the
  // variable.
  view->Build();
  return view;
}

// ---- what it says

void BlockView::Build() {
  // Inputs are made anew, so values and nested blocks are set aside by parameter name and put back
  // below. The mouths aren't cleared: the blocks in them stay where they are.
  std::map<std::string, BlockSlot> before;
  for (BlockSlot& input : inputs) before[input.parameter->paramName] = std::move(input);
  inputs.clear();
  items_.clear();
  unfolded_.clear();
  measured_ = false;
  if (!VariableKey.empty()) {
    Variable* variable = VariableLabel::Resolve(VariableKey, nullptr);
    // Without a variable that can be resolved, the bare name from the key is what is shown.
    std::string says(VariableLabel::StripPrefix(VariableKey));
    if (variable) {
      says = Quelt::UI::QueltLoc::Get("common.labelValue", {says, ValueOf(*variable)});
      variable->ValueChanged.Listen(this, &BlockView::HearVariable);
    }
    items_.push_back({.word = BlockWord::Of(Text::Cut(says, 60), BlockWord::OnBlock)});
    return;
  }
  for (const ParameterDefinition& parameter : definition->parameters) {
    if (parameter.type != ParameterType::ExecutableBody) continue;
    std::string socket = Text::Lower(parameter.paramName);
    // On a rebuild the mouth is there already, with its blocks, and must not be added twice.
    if (std::ranges::find(mouths, socket, &Mouth::socket) != mouths.end()) continue;
    mouths.push_back({.socket = socket});
  }
  // Walks parameters and mouths side by side, which works because the mouths were added in
  // parameter order. It starts at 1: the first mouth lies right below the head and has no bar
  // above it to carry a label.
  for (size_t i = 1, seen = 0; seen < definition->parameters.size() && i < mouths.size(); ++seen) {
    const ParameterDefinition& parameter = definition->parameters[seen];
    if (Text::Lower(parameter.paramName) != mouths[i].socket) continue;
    if (!parameter.description.empty())
      mouths[i].label = BlockWord::Of(BlockText::Word(parameter.description), BlockWord::OnBlock);
    ++i;
  }
  if (!mouths.empty()) items_.push_back({.kind = Item::Fold, .size = {T::DropdownArrow, T::DropdownArrow}});
  std::string template_ = BlockText::Template(definition.Get());
  if (template_.empty()) template_ = definition->blockId;
  // Must come before the loop. `chosen` keeps pointers into this vector, and growing it would
  // leave them dangling. A parameter is taken at most once, so the reserved room is enough.
  inputs.reserve(definition->parameters.size());
  std::vector<BlockSlot*> chosen;  // by nobody yet
  // Each round takes the words up to the next placeholder, then the placeholder. "at {x}, {y}"
  // gives the word "at", the input x, a comma and the input y.
  for (size_t at = 0; at < template_.size();) {
    size_t open = template_.find('{', at), close = open == std::string::npos ? open : template_.find('}', open);
    // With no closing brace ahead, the rest of the template is taken as plain words, a lone
    // opening brace included, and the loop ends after it.
    if (close == std::string::npos) open = template_.size();
    std::string word = Text::Trim(std::string_view(template_).substr(at, open - at));
    // The comma becomes an item of its own, so that Flow can keep it on the row of the input
    // before it.
    if (word.starts_with(',') && !inputs.empty()) {
      items_.push_back({.word = BlockWord::Of(",", BlockWord::OnBlock)});
      word = Text::Trim(std::string_view(word).substr(1));
    }
    if (!word.empty()) items_.push_back({.word = BlockWord::Of(word, BlockWord::OnBlock)});
    if (close == std::string::npos) break;
    at = close + 1;
    std::string name = template_.substr(open + 1, close - open - 1);
    auto parameter = std::ranges::find(definition->parameters, name, &ParameterDefinition::paramName);
    // A name is refused if no parameter has it, if it is a mouth, or if it already has an input.
    // The placeholder is then left out and the rest of the template still read.
    bool known = parameter != definition->parameters.end() && parameter->type != ParameterType::ExecutableBody &&
                 std::ranges::find(inputs, &*parameter, &BlockSlot::parameter) == inputs.end();
    if (!known) {
      Log::Warning("[BlockView] '" + definition->blockId + "' has no input '" + name + "'.");
      continue;
    }
    BlockSlot& input = inputs.emplace_back();
    input.parameter = &*parameter;
    // A kept value is taken even if it is empty: the first option is offered only to an input that
    // is new.
    if (auto kept = before.find(name); kept != before.end()) {
      input.value = std::move(kept->second.value);
      input.block = std::move(kept->second.block);
      input.field = BlockFields::For(*this, input);
    } else {
      input.value = parameter->defaultStringValue;
      input.field = BlockFields::For(*this, input);
      if (input.field && input.value.empty()) {
        input.value = input.field->First();
        if (!input.value.empty()) chosen.push_back(&input);
      }
    }
    items_.push_back({.kind = Item::Input, .input = inputs.size() - 1});
    // Shares the index of the input before it, and Flow never starts a row with it.
    if (input.field && !input.field->Beside().empty())
      items_.push_back({.kind = Item::Beside, .input = inputs.size() - 1, .size = {T::PickerSize, T::PickerSize}});
  }
  // What one of them offers may depend on another that stands behind it: the setting of a thing.
  for (BlockSlot* input : chosen) input->value = input->field->Fitting();
  // unfolded_ was cleared above, so this stores the new items there and makes the line from them.
  if (folded_) Fold();
}

// Build forgets only this block's own measure. Touch passes that on to the owners, whose sizes
// depend on the new text.
void BlockView::HearVariable(Variable&) {
  Build();
  Touch();
  if (stack) stack->MarkStale();
}

// Unlike HearVariable, this doesn't mark the stack as stale.
void BlockView::ShowVariable() {
  if (VariableKey.empty()) return;
  Build();
  Touch();
}

// The output decides first, whatever the connections are. A block without connections and with any
// other output counts as a number; what is left is a statement.
BlockView::Says BlockView::says() const {
  if (definition->output == "Boolean") return Says::Truth;
  if (definition->output == "String" || definition->output == "Text") return Says::Text;
  return definition->connection == Connection::None ? Says::Number : Says::Nothing;
}

bool BlockView::Fits(const BlockSlot& input) const {
  Says what = says();
  switch (input.parameter->type) {
    case ParameterType::Float:
    case ParameterType::Int: return what == Says::Number;
    case ParameterType::Bool: return what == Says::Truth;
    case ParameterType::String:
    // Text and variable values accept any block that yields something, so a number may stand in a
    // text input but not a text in a number input.
    case ParameterType::VariableValue: return what != Says::Nothing;
    default: return false;
  }
}

BlockSlot* BlockView::Input(std::string_view socket) {
  for (BlockSlot& input : inputs) {
    if (Text::EqualIgnoringCase(input.parameter->paramName, socket)) return &input;
  }
  return nullptr;
}

std::string BlockView::Summary() const {
  std::string line;
  // While folded, items_ holds just the arrow and the line made here, so the real items are read
  // from unfolded_.
  for (const Item& item : unfolded_.empty() ? items_ : unfolded_) {
    std::string part;
    if (item.kind == Item::Word && item.word) part = item.word->text();
    if (item.kind == Item::Input) {
      const BlockSlot& input = inputs[item.input];
      part = input.block ? input.block->Summary() : input.field ? input.field->Shown() : "-";
      if (part.empty()) part = "-";
    }
    if (part.empty()) continue;
    // No space goes before a comma: "at", "3", ",", "4" become "at 3, 4". An empty input shows as
    // "-".
    line += (line.empty() || part == "," ? "" : " ") + part;
  }
  return line;
}

void BlockView::SetFolded(bool folded) {
  if (folded == folded_ || !CanFold()) return;
  folded_ = folded;
  if (folded) {
    folds->insert(Guid);
    Fold();
  } else {
    folds->erase(Guid);
    // unfolded_ must be left empty, since Fold and Summary take its being filled to mean that the
    // real items lie there.
    items_ = std::exchange(unfolded_, {});
  }
  Touch();
  if (stack) stack->Arrange();
}

void BlockView::Fold() {
  // Fold runs again while folded, from Measure. The real items are moved away only the first time;
  // later runs just renew the line.
  if (unfolded_.empty()) unfolded_ = std::move(items_);
  items_ = {{.kind = Item::Fold, .size = {T::DropdownArrow, T::DropdownArrow}},
            {.word = BlockWord::Of(Text::Cut(Summary(), 80), BlockWord::OnBlock)}};
}

// ---- documents

bool BlockView::Knows(const UnifiedBlock& block, int depth) {
  if (depth > MostNesting) return false;
  // A variable block passes without a catalogue entry, since its definition is made on demand. Any
  // other unknown type, however deep, fails the whole script.
  if (!(block.VariableKey && !block.VariableKey->empty()) && !BlockCatalog::Find(block.Type)) return false;
  if (block.Arguments) {
    for (const auto& [socket, value] : *block.Arguments) {
      if (value.block() && !Knows(*value.block(), depth + 1)) return false;
    }
  }
  for (const UnifiedBranch& branch : block.Body) {
    for (const UnifiedBlock& below : branch.Statements) {
      if (!Knows(below, depth + 1)) return false;
    }
  }
  return true;
}

Own<BlockView> BlockView::ReadOne(const UnifiedBlock& from) {
  Own<BlockView> view;
  if (from.VariableKey && !from.VariableKey->empty()) {
    const Variable* variable = VariableLabel::Resolve(*from.VariableKey, nullptr);
    view = Make<BlockView>(VariableDefinition(variable, from.Type));
    // The key is kept when the variable is gone, and the stored type chooses the definition, so
    // that the block can still be shown and written.
    view->VariableKey = variable ? VariableLabel::Of(*variable) : *from.VariableKey;
    view->Build();
  } else if (const BlockDefinition* definition = BlockCatalog::Find(from.Type)) {
    view = Make<BlockView>(*definition);
  } else {
    return nullptr;
  }
  if (!from.Guid.empty()) view->Guid = from.Guid;
  view->comment = from.Comment;
  view->locked = from.Locked;
  view->Read(from.Arguments.value_or(BlockArguments()));
  // Branches beyond the mouths are left alone here. For the head of a script, Read takes the next
  // one as what hangs below it.
  for (size_t i = 0; i < std::min(from.Body.size(), view->mouths.size()); ++i) {
    for (const UnifiedBlock& below : from.Body[i].Statements) {
      Own<BlockView> block = ReadOne(below);
      if (!block) continue;
      block->owner = view;
      view->mouths[i].blocks.push_back(std::move(block));
    }
  }
  // Comes last: the guid has to be the stored one, and the folded line is made from values that
  // have just been read.
  if (folds->contains(view->Guid)) view->SetFolded(true);
  return view;
}

void BlockView::Read(const BlockArguments& arguments) {
  // What isn't chosen isn't stored, and does nothing: also when there is something to choose by now.
  for (BlockSlot& input : inputs) {
    const ParameterDefinition& asked = *input.parameter;
    // Build may have picked a first option for these. That must not pass for a stored choice, so
    // they are emptied before the arguments are read.
    const bool listed = asked.type == ParameterType::DynamicDropdown && asked.defaultStringValue.empty();
    if (listed || asked.empty != ParameterDefinition::Empty::Never) input.value.clear();
  }
  // Applies only to blocks without a numeric input of their own. If true, value_numeric goes into
  // the "value" input and a plain "value" is skipped; if false, value_numeric is dropped.
  const bool numeric = !Input(Numeric) && CountsNumeric(arguments);
  for (const auto& [socket, value] : arguments) {
    BlockSlot* input = Input(socket);
    if (!input && socket == "conditionalsocket") input = Input("condition");
    if (!input && socket == Numeric) {
      if (!numeric) continue;
      input = Input("value");
    } else if (numeric && socket == "value") {
      continue;
    }
    // A plain value stored beside a nested block under the suffixed name. It goes into the same
    // input's text, so the input holds both, as Write expects.
    if (!input && socket.ends_with(DocMutator::Beneath) && !value.block()) {
      input = Input(std::string_view(socket).substr(0, socket.size() - DocMutator::Beneath.size()));
    }
    if (!input) {
      // Kept so that Write can give back what this block has no input for.
      others_[socket] = value;
    } else if (value.block()) {
      if (Own<BlockView> block = ReadOne(*value.block())) {
        block->owner = this;
        input->block = std::move(block);
      }
    } else {
      input->value = BlockValues::ToText(value.literal);
    }
  }
}

BlockView::Chain BlockView::Read(const UnifiedBlock& script) {
  if (!Knows(script)) return {};
  Own<BlockView> head = ReadOne(script);
  if (!head) return {};
  Chain chain{head};
  // The branch right after the mouths holds the rest of the script. With one mouth, Body[0] fills
  // it and Body[1] becomes the chain below the head.
  if (script.Body.size() > head->mouths.size()) {
    for (const UnifiedBlock& below : script.Body[head->mouths.size()].Statements) {
      if (Own<BlockView> block = ReadOne(below)) chain.push_back(std::move(block));
    }
  }
  return chain;
}

UnifiedBlock BlockView::Write() const {
  UnifiedBlock block;
  block.Guid = Guid;
  block.Type = definition->blockId;
  block.Comment = comment;
  block.Locked = locked;
  // Shows the variable's bare name, unless the page has another one of that name.
  if (!VariableKey.empty()) {
    const std::string name(VariableLabel::StripPrefix(VariableKey));
    const Variable* own = VariablesManager::Instance().GetVariableByKey(name);
    block.VariableKey = own && VariableLabel::IsSceneLabel(VariableKey) ? VariableKey : name;
  }
  // Starts from the values without an input; the inputs are written over them.
  block.Arguments = others_;
  for (const BlockSlot& input : inputs) {
    const std::string socket = input.Socket();
    if (input.block) {
      (*block.Arguments)[socket] = input.block->Write();
      // What lies under a nested block is written only if it differs from the default, as a
      // default comes back by itself from Build.
      const bool typed = input.field && input.value != input.parameter->defaultStringValue;
      if (typed) (*block.Arguments)[socket + std::string(DocMutator::Beneath)] = Stored(input);
    } else if (input.field && (!input.value.empty() || input.field->IsTyped())) {
      (*block.Arguments)[socket] = Stored(input);
    }
  }
  // An empty mouth gets its branch too. Read goes by position, and a missing one would shift the
  // later mouths and what hangs below.
  for (const Mouth& mouth : mouths) {
    UnifiedBranch& branch = block.Body.emplace_back();
    for (const Own<BlockView>& below : mouth.blocks) branch.Statements.push_back(below->Write());
  }
  return block;
}

UnifiedBlock BlockView::Write(const Chain& script) {
  // The chain must not be empty, as its first block is the head.
  UnifiedBlock head = script.front()->Write();
  if (script.size() > 1) {
    UnifiedBranch& branch = head.Body.emplace_back();
    for (size_t i = 1; i < script.size(); ++i) branch.Statements.push_back(script[i]->Write());
  }
  return head;
}

// ---- layout

void BlockView::Touch() {
  measured_ = false;
  // Goes all the way up, because an owner returns early from Measure if it still counts as
  // measured and would never get to this block.
  for (BlockView* above = owner.Get(); above; above = above->owner.Get()) above->measured_ = false;
}

// Places the items in rows, and answers how wide they are. A word stays with the field behind it.
float BlockView::Flow(float wrap) {
  bool statement = says() == Says::Nothing;
  float side = statement ? T::BlockPadX : says() == Says::Truth ? T::BooleanPoint + T::ReporterPadY : T::ReporterPadX;
  float above = statement ? T::BlockPadY : T::ReporterPadY;
  struct Row {
    size_t from, to;
    float width, height;
  };
  std::vector<Row> rows{{0, 0, 0, 0}};
  for (size_t i = 0; i < items_.size(); ++i) {
    Row* row = &rows.back();
    // The first item of a row has no gap before it. An empty row never breaks either, so an item
    // wider than the wrap still gets a row.
    float width = items_[i].size.x, more = row->from == row->to ? width : width + GapBefore(items_[i]);
    const bool stays = items_[i].kind == Item::Beside || IsComma(items_[i]);
    if (row->from != row->to && row->width + more > wrap - 2 * side && !stays) {
      size_t from = i;
      // Takes the last word along to the new row, if at least two items stay behind. With word,
      // input, word in a row and an input that no longer fits, the second word moves down with
      // that input.
      if (row->to - row->from >= 3 && items_[i - 1].kind == Item::Word && !IsComma(items_[i - 1])) {
        --from;
        --row->to;
        row->width -= items_[from].size.x + T::BlockItemSpacing;
      }
      rows.push_back({from, from, 0, 0});
      row = &rows.back();
      if (from < i) {
        row->to = i;
        // The gap behind the moved word is counted here already, so the item itself adds only its
        // width.
        row->width = items_[from].size.x + T::BlockItemSpacing;
      }
      more = width;
    }
    row->to = i + 1;
    row->width += more;
  }
  float widest = 0, height = 2 * above + static_cast<float>(rows.size() - 1) * T::BlockRowSpacing;
  for (Row& row : rows) {
    // The padding is taken off for inputs' blocks, so that a single row with its padding comes out
    // at exactly the standard height.
    row.height = statement               ? T::FieldHeight
                 : says() == Says::Truth ? T::BooleanHeight - 2 * above
                                         : T::FieldHeight - 2 * above;
    for (size_t i = row.from; i < row.to; ++i) {
      // In a statement anything may raise the row. Elsewhere a word of ordinary height may not, or
      // plain text would make the block taller than a field.
      bool high = items_[i].kind != Item::Word || statement || items_[i].size.y > T::FieldHeight;  // several lines
      if (high) row.height = std::max(row.height, items_[i].size.y);
    }
    widest = std::max(widest, row.width);
    height += row.height;
  }
  float least = statement ? T::BlockMinHeight : says() == Says::Truth ? T::BooleanHeight : T::FieldHeight;
  head_ = std::max(height, least);
  // If the least height is more than the rows need, the rest is split evenly above and below.
  float top = above + (head_ - height) / 2;
  for (const Row& row : rows) {
    float x = side;
    for (size_t i = row.from; i < row.to; ++i) {
      if (i > row.from) x += GapBefore(items_[i]);
      items_[i].at = {x, top + (row.height - items_[i].size.y) / 2};
      x += items_[i].size.x;
    }
    top += row.height + T::BlockRowSpacing;
  }
  return widest + 2 * side;
}

void BlockView::Measure(float wrap) {
  if (measured_) return;
  // Holds until Touch or Build clears it. A call with another wrap alone changes nothing.
  measured_ = true;
  if (folded_) Fold();  // what it says may have changed
  for (Item& item : items_) {
    if (item.kind == Item::Word) {
      float most = wrap - 2 * T::BlockPadX;
      if (item.word->size().x > most) item.word = BlockWord::Of(item.word->text(), BlockWord::OnBlock, most);
      item.size = item.word->size();
    }
    if (item.kind != Item::Input) continue;
    BlockSlot& input = inputs[item.input];
    if (input.block) {
      // The inner block comes first, since its size is the size of this item.
      input.block->Measure(wrap);
      item.size = input.block->size;
    } else {
      item.size =
          input.field ? Vector2{input.field->Width(), T::FieldHeight} : Vector2{T::BooleanSlotWidth, T::BooleanHeight};
    }
  }
  // A hat is a statement that takes nothing above it and has no mouths.
  bool statement = says() == Says::Nothing, hat = statement && !TakesAbove() && mouths.empty();
  // Braces evaluate from left to right, so Flow has set head_ by the time it is read here.
  size = {Flow(wrap), head_};
  if (statement) size.x = std::max(size.x, hat ? T::HatWidth + 2 * T::CornerRadius : T::BlockMinWidth);
  if (hat) {
    // The dome is added to the size but not to head_, and the items move down by as much.
    size.y += T::HatRise;
    for (Item& item : items_) item.at.y += T::HatRise;
  }
  for (size_t i = 0; i < mouths.size(); ++i) {
    Mouth& mouth = mouths[i];
    mouth.height = 0;
    size.x = std::max(size.x, T::ArmWidth + T::SubstackMinWidth);
    for (const Own<BlockView>& block : mouth.blocks) {
      block->Measure(wrap);
      mouth.height += block->size.y;
      // Folded blocks still have their mouths measured, but what is in them no longer widens the
      // block.
      if (!folded_) size.x = std::max(size.x, block->size.x + T::ArmWidth);
    }
    mouth.height = std::max(mouth.height, T::SubstackMinHeight);
    if (folded_) continue;
    // The bar below a mouth is taller if it carries the next mouth's label. With two mouths and a
    // label the height is head, first mouth, tall bar, second mouth, bottom bar. LabelTop, Place
    // and outline follow the same rule and must change with it.
    bool labelled = i + 1 < mouths.size() && mouths[i + 1].label;
    size.y += mouth.height + (labelled ? T::BlockMinHeight : T::BottomBarHeight);
  }
}

float BlockView::LabelTop(size_t mouth) const {
  float top = head_;
  // For mouth 1 this is the head and mouth 0; for mouth 2 the bar between them and mouth 1 are
  // added. The bar asked for is itself left out.
  for (size_t i = 0; i < mouth; ++i)
    top += mouths[i].height + (i + 1 < mouth ? (mouths[i + 1].label ? T::BlockMinHeight : T::BottomBarHeight) : 0);
  return top;
}

void BlockView::Place(Vector2 at) {
  corner = at;
  for (const Item& item : items_) {
    if (item.kind != Item::Input) continue;
    BlockSlot& input = inputs[item.input];
    input.area = AreaOf(item);
    // Items count downwards from the corner and the stack counts upwards, hence the minus.
    if (input.block) input.block->Place({corner.x + item.at.x, corner.y - item.at.y});
  }
  // A folded block has no input items either, so nothing inside it is placed until it is unfolded
  // and measured again.
  if (folded_) return;
  float top = corner.y - head_;
  for (size_t i = 0; i < mouths.size(); ++i) {
    float y = top;
    for (const Own<BlockView>& block : mouths[i].blocks) {
      block->Place({corner.x + T::ArmWidth, y});
      y -= block->size.y;
    }
    top -= mouths[i].height + (i + 1 < mouths.size() && mouths[i + 1].label ? T::BlockMinHeight : T::BottomBarHeight);
  }
}

BlockOutline BlockView::outline() const {
  BlockOutline outline;
  outline.area = area();
  if (says() != Says::Nothing) {
    outline.kind = says() == Says::Truth ? BlockOutline::Boolean : BlockOutline::Reporter;
    return outline;
  }
  outline.top = TakesAbove() ? BlockOutline::Notch : mouths.empty() ? BlockOutline::Hat : BlockOutline::Plain;
  outline.tab = TakesBelow();
  outline.heights[0] = head_;
  if (folded_) return outline;
  for (size_t i = 0; i < mouths.size(); ++i) {
    // Heights go in pairs after the head: a mouth, then the bar below it.
    outline.Add(mouths[i].height);
    outline.Add(i + 1 < mouths.size() && mouths[i + 1].label ? T::BlockMinHeight : T::BottomBarHeight);
  }
  return outline;
}
