// OnlineService: where the online storage is, as the person said. There is no built-in address: without one, nothing
// in this folder opens a socket, loads a library or asks the keyring.
#pragma once

#include <QString>

#include <optional>

struct OnlineHost {
    QString name; // as certificates and sockets want it: without special letters
    uint16_t port = 443;
    // Only for an explicit "http://…": the enciphered requests go without TLS, as old services want it. Signing in and
    // pages never do; they use port 443 of the same host. Whoever takes such an address warns.
    bool isPlain = false;

    bool operator==(const OnlineHost&) const = default;

    [[nodiscard]] QString RequestUrl(const QString& path) const; // of the enciphered requests
    [[nodiscard]] QString SecureUrl(const QString& path) const;  // "https://…", for signing in and pages
    [[nodiscard]] QString ToText() const;                        // what ParseOnlineHost takes
};

// "photos.example", "photos.example:8443", "https://…", "http://…"; none for anything else, also for one with a path.
[[nodiscard]] std::optional<OnlineHost> ParseOnlineHost(const QString& address);

struct OnlineService {
    OnlineHost api;          // signing in, browsing, organising
    OnlineHost upload;       // transfers, both ways
    OnlineHost web;          // pages
    QString certificateFile; // one more certificate to trust, for a service of one's own; a path, or empty

    bool operator==(const OnlineService&) const = default;

    // What belongs to a service is kept under this name: the password, the queues, the pairs of folders. It can be
    // part of a file's name.
    [[nodiscard]] QString GetKey() const;

    // From the settings; none without an address.
    [[nodiscard]] static std::optional<OnlineService> Load();
};

// The one address that people type, for all three hosts. An empty one means no service. False, and nothing is stored,
// when it is no address. The client that runs keeps the old one: end it, then make another.
bool SetOnlineAddress(const QString& address);
[[nodiscard]] QString GetOnlineAddress(); // as it was typed
void SetOnlineCertificateFile(const QString& path);
[[nodiscard]] QString GetOnlineCertificateFile(); // empty: only those of the system are trusted
