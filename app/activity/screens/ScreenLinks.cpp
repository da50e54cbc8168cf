/*
 * Decides whether a link that a screen is to show may be loaded here. Links without a scheme pass
 * at once, then those below the backend's own domains, and last those that an object of the scene
 * names itself; the rest are refused and logged.
 */
#include "app/activity/screens/ScreenLinks.h"

#include "app/backend/client/ApiConnection.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Log.h"

namespace Quelt::Creator {

namespace {

// The address must be followed by a slash in the link, so that "site.b" covers "site.b/x" but not
// "site.bc/x", which merely begins alike. An empty address covers nothing.
bool IsBelow(std::string_view link, std::string_view address) {
  if (address.ends_with('/')) address.remove_suffix(1);
  return !address.empty() && link.starts_with(address) && link.substr(address.size()).starts_with('/');
}

bool Names(const Json& tree, const std::string& link) {
  if (tree.is_string()) return tree.get_ref<const std::string&>() == link;
  return tree.is_structured() && std::ranges::any_of(tree, [&](const Json& part) { return Names(part, link); });
}

}  // namespace

bool ScreenLinks::MayFetch(const std::string& link) {
  if (link.empty()) return false;
  const size_t colon = link.find(':');
  if (colon == std::string::npos || colon > link.find('/')) return true;  // the service keeps it
  if (const ApiConnection* backend = ApiConnection::Instance.Get();
      backend && (IsBelow(link, backend->ObjectsDomain) || IsBelow(link, backend->Domain)))
    return true;
  const bool named = std::ranges::any_of(*RuntimeMadeObject::All, [&](const RuntimeMadeObject* element) {
    if (element->spawnedLink == link) return true;
    const Reading<Json> props = ReadJson(element->CurrentProps());
    return props && Names(*props, link);
  });
  if (!named) Log::Warning("[Screens] not fetched, as the scene doesn't name it: " + link);
  return named;
}

}  // namespace Quelt::Creator
