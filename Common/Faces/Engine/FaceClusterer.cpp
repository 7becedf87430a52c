#include "Common/Faces/Engine/FaceClusterer.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"

#include <algorithm>
#include <unordered_map>

using namespace Qt::StringLiterals;

namespace ROFC {

Parameters ReadParameters()
{
    const orv::RegKey key(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\FaceClustering"_s);
    Parameters parameters;
    const auto read = [&](const QString& name, auto& value) {
        if (const uint32_t stored = key.GetDWORD(name, 0); stored != 0)
            value = static_cast<std::remove_reference_t<decltype(value)>>(stored);
    };
    read(u"smalleval"_s, parameters.smalleval);
    read(u"K"_s, parameters.K);
    read(u"t"_s, parameters.t);
    read(u"n"_s, parameters.n);
    parameters.smalleval = std::min(parameters.smalleval, static_cast<uint32_t>(NeighbourCount));
    if (const QString stored = key.GetString(u"thresh"_s, {}); !stored.isEmpty())
        parameters.thresh = stored.toDouble();
    if (!(parameters.thresh > 0 && parameters.thresh < 1))
        parameters.thresh = 0.5;
    return parameters;
}

namespace {

// Clusters get their numbers in the order of their making; a merged one is a new cluster.
class CClusterer {
public:
    CClusterer(const std::vector<Face>& faces, const Parameters& parameters, const Cancelled& cancelled);
    bool Run(); // false: cancelled
    [[nodiscard]] Groups GetGroups() const;

private:
    struct Neighbour {
        int cluster = 0;
        float distance = 0;
    };
    using Neighbours = std::vector<Neighbour>; // the nearest first, each once
    struct Cluster {
        Neighbours neighbours;
        std::vector<int> faces;    // none: it has become part of another
        double usualDistances = 0; // the sum of its faces'
        std::vector<int> judged;   // clusters of higher numbers that don't belong to it
    };

    int FindCurrent(int cluster);
    bool Judge(int a, int b); // whether they are one person
    [[nodiscard]] double GetRankOrderDistance(const Cluster& a, int numberA, const Cluster& b, int numberB) const;
    [[nodiscard]] size_t FindRank(const Cluster& cluster, int other) const; // from 1
    double GetDistance(const Cluster& a, int numberA, const Cluster& b, int numberB);
    void Merge(int a, int b);
    [[nodiscard]] Neighbours Renumber(const Neighbours& neighbours);

    const Parameters& m_parameters;
    const Cancelled& m_cancelled;
    std::vector<Cluster> m_clusters;
    std::vector<int> m_mergedInto;                        // its own number: nowhere
    std::vector<std::vector<Neighbour>> m_faceNeighbours; // by face; faces begin as the clusters of their numbers
};

CClusterer::CClusterer(const std::vector<Face>& faces, const Parameters& parameters, const Cancelled& cancelled)
    : m_parameters(parameters)
    , m_cancelled(cancelled)
    , m_clusters(faces.size())
    , m_mergedInto(faces.size())
    , m_faceNeighbours(faces.size())
{
    std::unordered_map<int64_t, int> numbers;
    for (size_t i = 0; i < faces.size(); ++i)
        numbers.try_emplace(faces[i].id, static_cast<int>(i));
    for (size_t i = 0; i < faces.size(); ++i) {
        double sum = 0;
        uint32_t count = 0;
        const DistanceDescriptorIDVector& near = faces[i].neighbours;
        for (size_t k = 0; k < std::min(near.size(), NeighbourCount); ++k) {
            const auto number = numbers.find(near[k].descriptorID);
            if (number == numbers.end())
                break;
            m_faceNeighbours[i].push_back({number->second, static_cast<float>(near[k].distance)});
            if (k < parameters.K && near[k].distance > 0) {
                sum += near[k].distance;
                ++count;
            }
        }
        Cluster& cluster = m_clusters[i];
        cluster.neighbours = m_faceNeighbours[i];
        cluster.faces = {static_cast<int>(i)};
        cluster.usualDistances = count > 0 ? sum / count : 0;
        m_mergedInto[i] = static_cast<int>(i);
        m_faceNeighbours[i].resize(std::min<size_t>(m_faceNeighbours[i].size(), parameters.smalleval));
    }
}

int CClusterer::FindCurrent(int cluster)
{
    int current = cluster;
    while (m_mergedInto[static_cast<size_t>(current)] != current)
        current = m_mergedInto[static_cast<size_t>(current)];
    while (cluster != current)
        cluster = std::exchange(m_mergedInto[static_cast<size_t>(cluster)], current);
    return current;
}

size_t CClusterer::FindRank(const Cluster& cluster, int other) const
{
    const size_t count = std::min<size_t>(cluster.neighbours.size(), m_parameters.smalleval);
    for (size_t i = 0; i < count; ++i)
        if (cluster.neighbours[i].cluster == other)
            return i + 1;
    return 2 * m_parameters.smalleval;
}

// How far the neighbours of the one, up to the other, are down the other's list; and the other way round.
double CClusterer::GetRankOrderDistance(const Cluster& a, int numberA, const Cluster& b, int numberB) const
{
    const auto sum = [&](const Cluster& from, const Cluster& to, int numberTo) {
        size_t ranks = 0;
        const size_t count = std::min<size_t>(from.neighbours.size(), m_parameters.smalleval);
        for (size_t i = 0; i < count && from.neighbours[i].cluster != numberTo; ++i)
            ranks += FindRank(to, from.neighbours[i].cluster);
        return static_cast<double>(ranks);
    };
    return (sum(a, b, numberB) + sum(b, a, numberA))
        / static_cast<double>(std::min(FindRank(a, numberB), FindRank(b, numberA)));
}

double CClusterer::GetDistance(const Cluster& a, int numberA, const Cluster& b, int numberB)
{
    float least = 1; // of faces that aren't neighbours
    const auto look = [&](const Cluster& from, int to) {
        for (const int face : from.faces)
            for (const Neighbour& near : m_faceNeighbours[static_cast<size_t>(face)])
                if (near.distance < least && FindCurrent(near.cluster) == to)
                    least = near.distance;
    };
    look(a, numberB);
    look(b, numberA);
    return least;
}

bool CClusterer::Judge(int a, int b)
{
    if (a == b)
        return false;
    if (a > b)
        std::swap(a, b);
    Cluster &first = m_clusters[static_cast<size_t>(a)], &second = m_clusters[static_cast<size_t>(b)];
    if (std::ranges::find(first.judged, b) != first.judged.end())
        return false; // once in a run, though neighbours change
    const double usual = (first.usualDistances + second.usualDistances)
        / static_cast<double>(first.faces.size() + second.faces.size());
    if (GetRankOrderDistance(first, a, second, b) < m_parameters.t
        && GetDistance(first, a, second, b) < m_parameters.n * usual)
        return true;
    first.judged.push_back(b);
    return false;
}

auto CClusterer::Renumber(const Neighbours& neighbours) -> Neighbours
{
    Neighbours renumbered;
    for (const Neighbour& near : neighbours) {
        const int current = FindCurrent(near.cluster);
        if (renumbered.size() < NeighbourCount
            && std::ranges::find(renumbered, current, &Neighbour::cluster) == renumbered.end())
            renumbered.push_back({current, near.distance});
    }
    return renumbered;
}

void CClusterer::Merge(int a, int b)
{
    const auto number = static_cast<int>(m_clusters.size());
    m_mergedInto[static_cast<size_t>(a)] = m_mergedInto[static_cast<size_t>(b)] = number;
    m_mergedInto.push_back(number);
    Cluster first = std::move(m_clusters[static_cast<size_t>(a)]),
            second = std::move(m_clusters[static_cast<size_t>(b)]);
    m_clusters[static_cast<size_t>(a)] = m_clusters[static_cast<size_t>(b)] = {};

    Neighbours both;
    std::ranges::merge(
        second.neighbours, first.neighbours, std::back_inserter(both), {}, &Neighbour::distance, &Neighbour::distance);
    Cluster merged{.neighbours = Renumber(both), .faces = std::move(first.faces)};
    merged.faces.insert(merged.faces.end(), second.faces.begin(), second.faces.end());
    merged.usualDistances = first.usualDistances + second.usualDistances;
    m_clusters.push_back(std::move(merged));
}

bool CClusterer::Run()
{
    for (bool hasChanged = true; hasChanged;) {
        std::vector<std::pair<int, int>> candidates;
        for (size_t i = 0; i < m_clusters.size(); ++i) {
            if (IsCancelled(m_cancelled))
                return false;
            const size_t count = std::min<size_t>(m_clusters[i].neighbours.size(), m_parameters.smalleval);
            for (size_t k = 0; k < count; ++k)
                if (const int other = m_clusters[i].neighbours[k].cluster; Judge(static_cast<int>(i), other))
                    candidates.emplace_back(static_cast<int>(i), other);
        }
        for (const auto& [one, other] : candidates)
            if (const int a = FindCurrent(one), b = FindCurrent(other); a != b)
                Merge(a, b);
        for (Cluster& cluster : m_clusters)
            cluster.neighbours = Renumber(cluster.neighbours);
        hasChanged = !candidates.empty();
    }
    return true;
}

Groups CClusterer::GetGroups() const
{
    Groups groups(1);
    for (const Cluster& cluster : m_clusters) {
        if (cluster.faces.size() == 1)
            groups[0].push_back(static_cast<size_t>(cluster.faces[0]));
        else if (!cluster.faces.empty())
            groups.emplace_back(cluster.faces.begin(), cluster.faces.end());
    }
    std::ranges::stable_sort(groups.begin() + 1, groups.end(), std::ranges::greater(), &std::vector<size_t>::size);
    return groups;
}

} // namespace

std::optional<Groups> GroupFaces(
    const std::vector<Face>& faces, const Parameters& parameters, const Cancelled& cancelled)
{
    CClusterer clusterer(faces, parameters, cancelled);
    return clusterer.Run() ? std::optional(clusterer.GetGroups()) : std::nullopt;
}

} // namespace ROFC
