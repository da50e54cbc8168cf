#include "app/files/pictures/CreatorPictures.h"

#include "app/backend/client/ApiConnection.h"
#include "app/files/pictures/Davinci.h"

namespace Quelt::Creator {

namespace {
std::string Whole(const std::string& link) {
  return ApiConnection::Instance ? ApiConnection::Instance->Link(link) : link;
}
}  // namespace

Task<Own<Sprite>> CreatorPictures::Get(std::string link) {
  if (link.empty()) co_return nullptr;
  try {
    co_return co_await Davinci::Picture(Whole(link));
  } catch (const Cancelled&) {
    throw;
  } catch (const std::exception&) {
    co_return nullptr;
  }
}

void CreatorPictures::Keep(const std::string& link, const std::string& file) { Davinci::Keep(Whole(link), file); }

}  // namespace Quelt::Creator
