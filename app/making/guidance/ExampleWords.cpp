#include "app/making/guidance/ExampleWords.h"

#include "base/Text.h"

namespace Quelt::Creator {

namespace {

PerRun<ExampleWords::Sentences> known;

}  // namespace

bool ExampleWords::Has(std::string_view text) {
  if (Text::Length(text) < Least) return false;
  if (known->empty()) (*Gathers)(*known);
  return known->contains(text);
}

bool ExampleWords::In(const Json& tree) {
  if (const auto* text = tree.get_ptr<const std::string*>()) return Has(*text);
  return tree.is_structured() && std::any_of(tree.begin(), tree.end(), [](const Json& part) { return In(part); });
}

}  // namespace Quelt::Creator
