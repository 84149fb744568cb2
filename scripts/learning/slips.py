"""Teaches the network that tells what somebody takes back while speaking, with PyTorch. It begins with what the reading network knows.

    slips.py DICTATIONS ABOUT READING WEIGHTS

`slips.mjs` writes the first three, and reads the weights, as bytes in the order in which `src/report/placing/slips.ts` has them. It goes
on from those that the file holds already.
"""
import reading  # First: it sets how many threads the others take.
from reading import PROCESSES, SIZE, WORDS, Network

import json
import os
import random
import sys
from itertools import islice

import numpy as np
import torch
import torch.multiprocessing as mp
from torch import nn

FATES = 4  # A word stays, goes, is new in another place, or gives way to that.
AGAIN = 4
SHARED = 20  # So many parts of the reading network come before those that only that needs.

ROUNDS = 12
# How often each is shown in a round.
TIMES = {"slips": 4, "corrections": 1, "none": 1, "made": 0.5}


class Slips(Network):
    hidden = 0.05

    def __init__(self, about):
        super().__init__({**about, "known": []})
        self.again = nn.Embedding(AGAIN, SIZE)
        nn.init.zeros_(self.again.weight)
        self.marks = nn.Linear(SIZE, FATES)

    def forward(self, words, pauses, again):
        _, _, fates = self.hear(words, pauses, self.again(again))
        return fates

    def learned(self):
        """The words stay as the reading network knows them."""
        return [one for part in (self.reads, self.between, self.marks, self.again) for one in part.parameters()]

    def parts(self):
        yield from islice(super().parts(), SHARED)
        yield self.again.weight


def begun(about, path):
    """With what the reading network knows."""
    network, known = Slips(about), Network({**about, "known": []})
    known.read(path, about["step"])
    for part in "reads", "between", "traits":
        getattr(network, part).load_state_dict(getattr(known, part).state_dict())
    return network


def part_of(one, rng):
    """Half of the time only some breaths, with all that is taken back in them."""
    if rng.random() < 0.5:
        return one
    changed = [i for i, fate in enumerate(one["fates"]) if fate] or [rng.randrange(len(one["fates"]))]
    starts = [i for i, is_paused in enumerate(one["paused"]) if is_paused]
    first = rng.choice([i for i in starts if i <= changed[0]] or [0])
    end = rng.choice([i for i in starts if i > changed[-1]] + [len(one["words"])])
    return {part: one[part][first:end] for part in ("words", "paused", "again", "fates")}


def batches(dictations, nothing, rng):
    """Without end, those of like length together."""
    while True:
        shown = [
            part_of(one, rng)
            for one in dictations
            for _ in range(int(TIMES[one["kind"]]) or int(rng.random() < TIMES[one["kind"]]))
        ]
        rng.shuffle(shown)
        for start in range(0, len(shown), 500):
            rows = [[]]
            for one in sorted(shown[start : start + 500], key=lambda one: len(one["words"])):
                if (len(rows[-1]) + 1) * len(one["words"]) > WORDS:
                    rows.append([])
                rows[-1].append(one)
            rng.shuffle(rows)
            for row in filter(None, rows):
                longest = max(len(one["words"]) for one in row)
                parts = ("words", nothing), ("paused", 0), ("again", 0), ("fates", -1)
                yield [
                    torch.tensor(np.array([np.pad(one[part], (0, longest - len(one[part])), constant_values=rest) for one in row]))
                    for part, rest in parts
                ]


def teach(rank, dictations, about, known, path, steps):
    reading.meet(rank, path)
    torch.manual_seed(1)
    network = begun(about, known)
    if os.path.exists(path):
        network.read(path, about["step"])
    torch.manual_seed(rank)
    told = batches(dictations[rank::PROCESSES], len(about["places"]), random.Random(rank))

    def losses():
        *said, fates = next(told)
        right = fates.reshape(-1)
        return nn.functional.cross_entropy(network(*said).reshape(-1, FATES), right, ignore_index=-1, reduction="sum").reshape(1) / WORDS

    reading.learn(network.learned(), losses, steps)
    if rank == 0:
        network.write(path, about["step"])


if __name__ == "__main__":
    said, told, known, weights = sys.argv[1:]
    with open(told, encoding="utf8") as file:
        about = json.load(file)
    with open(said, encoding="utf8") as lines:
        everything = [json.loads(line) for line in lines]
    random.Random(1).shuffle(everything)
    shown = sum(len(one["words"]) * TIMES[one["kind"]] for one in everything)
    total = int(ROUNDS * shown / (WORDS * PROCESSES))
    mp.start_processes(teach, (everything, about, known, weights, total), PROCESSES, start_method="fork")
