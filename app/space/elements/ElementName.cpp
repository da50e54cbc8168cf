/*
 * Picks the name of an element and turns it into the one that people read.
 */
#include "app/space/elements/ElementName.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/space/elements/RuntimeMadeObject.h"

// The reference points into the element or its node: copy it to keep it longer.
const std::string& ElementName::Of(const RuntimeMadeObject& element) {
  return element.myName.empty() ? element.node().name : element.myName;
}

std::string ElementName::Shown(const RuntimeMadeObject& element) {
  return Quelt::UI::QueltDefaultNames::Show(Of(element));
}
