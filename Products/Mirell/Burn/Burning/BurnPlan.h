// BurnPlan: every file that goes onto a disc, with its path there. MakeBurnPlan asks the disk: on a worker.
#pragma once

#include "Products/Mirell/Burn/Model/CBurnBasket.h"
#include "Products/Mirell/PhotoDiscs/Engine/DiscCatalog.h"

struct BurnPlan {
    struct File {
        QString path, target; // "/home/ann/a.jpg", "Rome/a.jpg"
        uint64_t size = 0;
    };
    std::vector<File> files{};
    QStringList folders{};          // empty ones, too
    std::vector<DiscPlace> known{}; // what the catalog can tell of
    QStringList missing{};
    uint64_t bytes = 0; // on the disc, with room for its directories

    void Add(const QString& path, const QString& target, uint64_t size);
};

enum class Companions { ComeAlong, StayHere }; // sidecars, originals, spoken notes
[[nodiscard]] BurnPlan MakeBurnPlan(const BurnFolder& root, Companions companions, const std::stop_token& quit);
