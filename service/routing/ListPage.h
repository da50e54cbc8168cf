#pragma once
#include <algorithm>

#include "base/data/Json.h"

// One page of a long list, as somebody asks for it: which one, counted from 1, and how many rows it has.
struct ListPage {
  ListPage(int64_t wanted, int64_t rows, int64_t mostRows)
      : page(std::clamp<int64_t>(wanted, 1, 1'000'000)), limit(std::clamp<int64_t>(rows, 1, mostRows)) {}
  int64_t page, limit;
  int64_t Before() const { return (page - 1) * limit; }  // rows that come before it
  // What the answer says of it, for a list with so many rows.
  Json About(int64_t all) const {
    return {{"page", page},
            {"limit", limit},
            {"total", (all + limit - 1) / limit},
            {"totalItems", all},
            {"hasNext", page * limit < all},
            {"hasPrevious", page > 1}};
  }
};
