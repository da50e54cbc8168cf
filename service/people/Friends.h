/*
 * Declares two functions that each extend a backend, AddInvitations with scene invitations.
 */
#pragma once

class Backend;

void AddFriends(Backend& backend);
void AddInvitations(Backend& backend);
