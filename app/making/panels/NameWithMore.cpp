/*
 * Keeps both parts of a name and writes them to the ElementText on its own node, again only when
 * the words or `all_` change.
 */
#include "app/making/panels/NameWithMore.h"

namespace Quelt::Creator {

void NameWithMore::Say(ElementText& name, std::string_view words, std::string_view more) {
  auto& said = name.node().Need<NameWithMore>();
  said.words_ = words;
  said.more_ = more;
  said.Write();
}

void NameWithMore::Show(bool all) {
  if (std::exchange(all_, all) != all) Write();
}

void NameWithMore::Write() { node().Get<ElementText>()->SetText(all_ ? words_ + more_ : words_); }

}  // namespace Quelt::Creator
