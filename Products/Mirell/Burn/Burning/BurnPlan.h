// BurnPlan: every file that goes onto a disc, with its path there. MakeBurnPlan asks the disk: on a worker.
#pragma once

#include "Products/Mirell/Burn/Model/CBurnBasket.h"
#include "Products/Mirell/PhotoDiscs/Engine/DiscCatalog.h"

struct BurnPlan {
    struct File {
        QString path, target; // "/home/ann/a.jpg", "Rome/a.jpg"
        uint64_t size = 0;
        QString shot{};           // "Rome/a": what has this in common keeps one name
        bool isCompanion = false; // a sidecar, an original, a spoken note
    };
    std::vector<File> files{};
    QStringList folders{};          // empty ones, too
    std::vector<DiscPlace> known{}; // what the catalog can tell of
    bool isCatalogRead = true;      // else it may know of others, too
    QStringList missing{};          // files that are gone, folders that couldn't be read
    uint64_t bytes = 0;             // on the disc, with room for its directories

    void Add(const File& file);
    [[nodiscard]] static uint64_t GetBytes(uint64_t size); // that a file of this size takes
};

enum class Companions { ComeAlong, StayHere }; // sidecars, originals, spoken notes
[[nodiscard]] BurnPlan MakeBurnPlan(const BurnFolder& root, Companions companions, const std::stop_token& quit);

struct DiscEntry {
    QString path;   // on the disc
    QByteArray md5; // of a file, in hexadecimal digits; may be unknown
};
struct BurnedBefore {
    int renamed = 0, there = 0; // files
};
// What an earlier session has written keeps its name: another picture of this name gets a number. What is there already
// isn't written again, only its sidecars are when they have changed. Reads files whose names are taken.
BurnedBefore RespectEarlierSessions(BurnPlan& plan, const std::vector<DiscEntry>& there, const std::stop_token& quit);
