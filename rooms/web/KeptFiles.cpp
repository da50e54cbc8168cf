/*
 * Judges a link by its text alone, without looking at the disk.
 */
#include "rooms/web/KeptFiles.h"

#include "base/Text.h"
#include "base/data/Files.h"
#include "rooms/web/UrlPart.h"

bool KeptFiles::Has(std::string_view link) {
  if (link.starts_with("file://")) link.remove_prefix(7);
  const std::string folder = Files::Data() + "/", lower = Text::Lower(link);
  const std::string escaped = Text::Replace(UrlPart(folder), "%2F", "/");
  // An escaped dot or slash could turn into "/.." once decoded and lead out of the folder, so
  // links with either are refused as well.
  return (link.starts_with(folder) || link.starts_with(escaped)) && lower.find("/..") == lower.npos &&
         lower.find("%2e") == lower.npos && lower.find("%2f") == lower.npos;
}

bool KeptFiles::MayOpen(std::string_view link) {
  const std::string beginning = Text::Lower(link.substr(0, 8));
  return beginning.starts_with("http://") || beginning == "https://" || Has(link);
}
