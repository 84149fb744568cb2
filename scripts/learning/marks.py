"""Teaches the network that sets commas and full stops, with PyTorch (Debian's python3-torch and libopenblas0-pthread).

    marks.py DICTATIONS TRAITS WEIGHTS

`marks.mjs` writes the first two, and reads the weights, as bytes in the order in which `src/report/placing/readingNetwork.ts` has
them. It goes on from those that the file holds already.
"""
import json
import math
import os
import random
import sys

os.environ["OPENBLAS_NUM_THREADS"] = "1"  # Each process has a core of its own.

import numpy as np
import torch
import torch.distributed as dist
import torch.multiprocessing as mp
from torch import nn

SIZE = 192
MARKS = 3  # Nothing, a comma, a full stop; a bit each tells which may stand.
STOP = 4

ROUNDS = 15
PROCESSES = 8
WORDS = 2500  # At once, in each process.
RATE = 1.5e-3
DROPOUT = 0.3
HIDE_TRAIT, HIDE_WORD = 0.15, 0.08
# An editor's marks tell more than a writer's, who might as well have set others: how often each is shown in a round.
MARKED, REPORTS = 4, 0.35


def load(path):
    with open(path, encoding="utf8") as lines:
        for line in lines:
            one = json.loads(line)
            yield one["kind"], *(np.array(one[part]) for part in ("words", "allowed", "paused"))


def said_again(dictation, rng):
    """How somebody may say it: only a part, in another order, and with other pauses."""
    kind, words, allowed, paused = dictation
    starts = [i for i, marks in enumerate(allowed) if i == 0 or marks == STOP]
    sentences = list(zip(starts, [*starts[1:], len(words)]))
    is_marked, is_written = kind == "marked", kind == "written"
    is_part = rng.random() < 0.25
    if is_part:
        first = int(rng.random() * len(sentences))
        sentences = sentences[first : first + 1 + int(3 * rng.random() * rng.random())]
    elif not is_marked and rng.random() < 0.5:
        rng.shuffle(sentences)
    order = np.concatenate([np.arange(start, end) for start, end in sentences])
    marks = allowed[order]
    if not is_part and not is_marked:
        marks[order == 0] = STOP  # What came first may come later now.
    is_bare = is_part and rng.random() < 0.7
    is_other = not is_written and rng.random() < 0.7
    between, within = rng.random(), 0.1 * rng.random() if is_other else 0.05
    chance = np.array([rng.random() for _ in order])
    if is_bare:
        pauses = np.zeros(len(order), dtype=int)
    elif is_written or is_other:
        rests = marks == STOP if is_written else paused[order] > 0
        pauses = (chance < np.where(rests, between, within)).astype(int)
    else:
        pauses = paused[order]
    pauses[0], marks[0] = 1, 0
    return words[order], marks, pauses


class Network(nn.Module):
    def __init__(self, places, pauses):
        super().__init__()
        longest = max(map(len, places))
        self.traits = nn.Embedding(max(pauses) + 2, SIZE, padding_idx=max(pauses) + 1)
        nothing = self.traits.padding_idx
        self.places = torch.tensor([own + [nothing] * (longest - len(own)) for own in [*places, []]])
        self.pauses = torch.tensor(pauses)
        self.reads = nn.GRU(SIZE, SIZE, 2, bidirectional=True, batch_first=True, dropout=DROPOUT)
        self.units = nn.Linear(4 * SIZE, SIZE)
        self.tells = nn.Linear(SIZE, MARKS)
        self.hide = nn.Dropout(DROPOUT)
        nn.init.normal_(self.traits.weight, 0, 0.1)

    def forward(self, words, pauses):
        own, at = torch.unique(words, return_inverse=True)
        traits = self.traits(self.places[own])
        shown = (torch.rand(traits.shape[:2]) > HIDE_TRAIT).unsqueeze(-1) / (1 - HIDE_TRAIT)
        seen = (traits * shown).sum(1)[at] * (torch.rand(words.shape) > HIDE_WORD).unsqueeze(-1)
        is_word = (words < len(self.places) - 1).unsqueeze(-1)
        known, _ = self.reads(self.hide(seen + self.traits(self.pauses[pauses])) * is_word)
        known = self.hide(known)
        before = torch.cat([torch.zeros_like(known[:, :1]), known[:, :-1]], 1)
        return self.tells(self.hide(torch.relu(self.units(torch.cat([before, known], 2)))))

    def matrices(self):
        """In the order of the file: what the lines of each tell, and what always holds."""
        for layer in "l0", "l1":
            for way in "", "_reverse":
                for of in "ih", "hh":
                    yield [getattr(self.reads, f"{part}_{of}_{layer}{way}") for part in ("weight", "bias")]
        for linear in self.units, self.tells:
            yield [linear.weight, linear.bias]

    def pack(self, step):
        parts = [part.t() for matrix in self.matrices() for part in matrix] + [self.traits.weight[:-1]]
        weights = torch.cat([part.reshape(-1) for part in parts]) / step
        return weights.round().clamp(-127, 127).to(torch.int8).numpy().tobytes()

    @torch.no_grad()
    def unpack(self, weights, step):
        known = torch.from_numpy(np.frombuffer(weights, dtype=np.int8).astype(np.float32)) * step
        for part in [part.t() for matrix in self.matrices() for part in matrix] + [self.traits.weight[:-1]]:
            part.copy_(known[: part.numel()].view(part.shape))
            known = known[part.numel() :]


def batches(dictations, share, rng):
    """Without end, those of like length together."""
    nothing = share["nothing"]
    while True:
        marked = [one for one in dictations if one[0] == "marked"] * MARKED
        reports = [one for one in dictations if one[0] != "marked" and rng.random() < REPORTS]
        shown = [*marked, *reports]
        rng.shuffle(shown)
        for start in range(0, len(shown), 600):
            said = sorted((said_again(one, rng) for one in shown[start : start + 600]), key=lambda one: len(one[0]))
            together = [[]]
            for one in said:
                if (len(together[-1]) + 1) * len(one[0]) > WORDS:
                    together.append([])
                together[-1].append(one)
            rng.shuffle(together)
            for batch in filter(None, together):
                longest = max(len(words) for words, _, _ in batch)
                fill = lambda part, rest: torch.tensor(
                    np.array([np.pad(one[part], (0, longest - len(one[0])), constant_values=rest) for one in batch])
                )
                yield fill(0, nothing), fill(1, 0), fill(2, 0)


ALLOWED = torch.tensor([[float(marks >> mark & 1) for mark in range(MARKS)] for marks in range(2**MARKS)])


def teach(rank, dictations, traits, path, steps):
    torch.set_num_threads(1)
    dist.init_process_group("gloo", init_method=f"file://{path}.meeting", rank=rank, world_size=PROCESSES)
    torch.manual_seed(1)
    network = Network(traits["places"], traits["pauses"])
    if os.path.exists(path):
        with open(path, "rb") as file:
            network.unpack(file.read(), traits["step"])
    torch.manual_seed(rank)
    all_weights = list(network.parameters())
    learner = torch.optim.AdamW(all_weights, weight_decay=1e-4, betas=(0.9, 0.99))
    told = batches(dictations[rank::PROCESSES], {"nothing": len(traits["places"])}, random.Random(rank))
    losses = []
    for step in range(steps):
        words, marks, pauses = next(told)
        for group in learner.param_groups:
            group["lr"] = RATE * min(1, (step + 1) / 100) * (0.51 + 0.49 * math.cos(math.pi * step / steps))
        asked = marks > 0
        answers = network(words, pauses).log_softmax(-1)[asked] + torch.log(ALLOWED[marks[asked]] + 1e-30)
        loss = -answers.logsumexp(-1).mean()
        learner.zero_grad()
        loss.backward()
        slopes = torch.cat([one.grad.reshape(-1) for one in all_weights])
        dist.all_reduce(slopes)
        for one in all_weights:
            one.grad.copy_(slopes[: one.numel()].view(one.shape) / PROCESSES)
            slopes = slopes[one.numel() :]
        nn.utils.clip_grad_norm_(all_weights, 1)
        learner.step()
        losses.append(float(loss))
        if rank == 0 and (step + 1) % 100 == 0:
            print(f"{step + 1} of {steps} steps: {sum(losses[-100:]) / 100:.4f}", flush=True)
    if rank == 0:
        with open(path, "wb") as file:
            file.write(network.pack(traits["step"]))


if __name__ == "__main__":
    said, sizes, weights = sys.argv[1:]
    with open(sizes, encoding="utf8") as file:
        known = json.load(file)
    everything = list(load(said))
    random.Random(1).shuffle(everything)
    shown = sum(len(words) * (MARKED if kind == "marked" else REPORTS) for kind, words, _, _ in everything)
    total = int(ROUNDS * shown / (WORDS * PROCESSES))
    mp.start_processes(teach, (everything, known, weights, total), PROCESSES, start_method="fork")
