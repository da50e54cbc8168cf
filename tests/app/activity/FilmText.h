/*
 * Reads a film from its stored JSON for the tests, failing with the reason if it is unreadable.
 */
#pragma once
#include <gtest/gtest.h>

#include "app/activity/present/CutsceneBlock.h"

// A film as it is stored.
inline Quelt::Creator::CutsceneBlock FilmOf(std::string_view json) {
  Reading<Quelt::Creator::CutsceneBlock> film = Record::Read<Quelt::Creator::CutsceneBlock>(json, Record::Blocks);
  EXPECT_TRUE(film) << film.why;
  return std::move(film).OrDefault();
}
