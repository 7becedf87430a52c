// The computer's addresses in its networks, and those of phones.
#pragma once

#include <QHostAddress>

// An IPv4 address that came over a socket for both kinds is one again.
[[nodiscard]] QHostAddress ToPlainAddress(const QHostAddress& address);

// Only from near by: this computer, private networks, and the networks in which it is itself.
[[nodiscard]] bool AcceptConnection(const QHostAddress& phone);

// Where phones reach this computer: that of the default route first. Names aren't resolved: that may give a loopback
// address, and takes as long as a server likes.
[[nodiscard]] QHostAddress GetOwnAddress();
