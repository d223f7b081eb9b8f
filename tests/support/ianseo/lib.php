<?php
// Stands in for the shared library of Ianseo's sets: each call writes its row.

function assignments(array $row): string
{
    return implode(', ', array_map(fn ($column, $value) => "$column = " . StrSafe_DB($value), array_keys($row), $row));
}

function insertRow(string $table, array $row): void
{
    safe_w_sql("INSERT INTO $table SET " . assignments($row));
}

function CreateDivision($TourId, $order, $id, $name, $athlete, $record, $wa, $para)
{
    insertRow('Divisions', [
        'DivTournament' => $TourId, 'DivViewOrder' => $order, 'DivId' => $id, 'DivDescription' => $name,
        'DivAthlete' => $athlete, 'DivRecDivision' => $record, 'DivWaDivision' => $wa, 'DivIsPara' => $para,
    ]);
}

function CreateClass($TourId, $order, $from, $to, $sex, $id, $valid, $name, $athlete, $divisions, $record, $wa, $para)
{
    insertRow('Classes', [
        'ClTournament' => $TourId, 'ClViewOrder' => $order, 'ClAgeFrom' => $from, 'ClAgeTo' => $to, 'ClSex' => $sex,
        'ClId' => $id, 'ClValidClass' => $valid, 'ClDescription' => $name, 'ClAthlete' => $athlete,
        'ClDivisionsAllowed' => $divisions, 'ClRecClass' => $record, 'ClWaClass' => $wa, 'ClIsPara' => $para,
    ]);
}

function CreateSubClass($TourId, $order, $id, $name)
{
    insertRow('SubClass', ['ScTournament' => $TourId, 'ScViewOrder' => $order, 'ScId' => $id, 'ScDescription' => $name]);
}

function CreateDistanceNew($TourId, $type, $classes, $distances)
{
    $row = ['TdTournament' => $TourId, 'TdType' => $type, 'TdClasses' => $classes];
    foreach ($distances as $index => [$name, $metres]) {
        $row += ['Td' . ($index + 1) => $name, 'TdDist' . ($index + 1) => $metres];
    }
    insertRow('TournamentDistances', $row);
}

function CreateEventNew($TourId, $code, $name, $order, $options)
{
    insertRow('Events', ['EvTournament' => $TourId, 'EvCode' => $code, 'EvEventName' => $name, 'EvProgr' => $order] + $options);
}

function InsertClassEvent($TourId, $team, $number, $code, $division, $class, $subClass, $addons)
{
    insertRow('EventClass', [
        'EcTournament' => $TourId, 'EcTeamEvent' => $team, 'EcNumber' => $number, 'EcCode' => $code,
        'EcDivision' => $division, 'EcClass' => $class, 'EcSubClass' => $subClass, 'EcExtraAddons' => $addons,
    ]);
}

function CreateTargetFace($TourId, $id, $name, $classes, $default, ...$faces)
{
    $row = ['TfTournament' => $TourId, 'TfId' => $id, 'TfName' => $name, 'TfDefault' => $default];
    $row['TfWaTarget'] = $faces[0];
    $row += str_starts_with($classes, 'REG-') ? ['TfRegExp' => substr($classes, 4)] : ['TfClasses' => $classes];
    foreach (array_chunk($faces, 2) as $index => [$target, $width]) {
        $row += ['TfT' . ($index + 1) => $target, 'TfW' . ($index + 1) => $width];
    }
    insertRow('TargetFaces', $row);
}

function TargetFaceGoldsXnines($TourId, $id, $golds, $xNines, $goldsChars, $xNinesChars, $goldsByDistance, $xNinesByDistance)
{
    $row = ['TfGolds' => $golds, 'TfXNine' => $xNines, 'TfGoldsChars' => $goldsChars, 'TfXNineChars' => $xNinesChars];
    foreach ([1, 2, 3, 4, 5, 6, 7, 8] as $distance) {
        $row["TfGoldsChars$distance"] = $goldsByDistance[$distance - 1];
        $row["TfXNineChars$distance"] = $xNinesByDistance[$distance - 1];
    }
    safe_w_sql('UPDATE TargetFaces SET ' . assignments($row) . " WHERE TfTournament = $TourId AND TfId = $id");
}

function CreateDistanceInformation($TourId, $distances, $targets, $athletes, $session, $name)
{
    insertRow('Session', [
        'SesTournament' => $TourId, 'SesOrder' => $session, 'SesType' => 'Q', 'SesName' => $name,
        'SesTar4Session' => $targets, 'SesAth4Target' => $athletes,
    ]);
    foreach ($distances as $index => $distance) {
        $key = ['DiTournament' => $TourId, 'DiSession' => $session, 'DiType' => 'Q', 'DiDistance' => $index + 1];
        insertRow('DistanceInformation', $key + $distance);
    }
}

function CreateFinals($TourId)
{
}

function UpdateTourDetails($TourId, $details)
{
    safe_w_sql('UPDATE Tournament SET ' . assignments($details) . " WHERE ToId = $TourId");
    safe_w_sql("UPDATE DistanceInformation SET DiMaxpoints = {$details['ToMaxDistScore']} WHERE DiTournament = $TourId");
}
