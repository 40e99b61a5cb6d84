/*
 * Shows what keeps the renderer's main thread busy while sensor values change quickly. It loads a
 * page, slows the processor, floods the hub with changes, and records a trace for four seconds.
 * The trace is then summed twice: by the source of each task, and by the self time of each event
 * name.
 */
import { startHub } from '../hub/server'
import { launchBrowser, signIn } from './browser'
const path=process.argv[2]??'/dashboard'
const hub=await startHub({ extraDevices:500, drift:false }); const b=await launchBrowser()
const page=await b.newPage({viewport:{width:1280,height:800}}); await signIn(page,hub)
await page.goto(hub.url+path); await page.waitForLoadState('networkidle').catch(()=>{}); await page.waitForTimeout(5000)
const s=await page.context().newCDPSession(page)
console.log('animations idle', await page.evaluate(()=>JSON.stringify(document.getAnimations().map(a=>[(a as any).animationName??(a as any).transitionProperty,((a.effect as KeyframeEffect).target as Element)?.className?.toString().slice(0,80)]).slice(0,10))))
await s.send('Emulation.setCPUThrottlingRate',{rate:6})
const values=hub.home.devices.flatMap(d=>d.values.filter(v=>typeof v.currentValue==='number').map(v=>[d.id,v.valueKey,v.currentValue as number] as const))
let i=0
/**
 * Aims at 500 changes a second, ten every 20 ms. Each is the starting value plus 0 to 0.6, so
 * numbers vary without drifting away.
 */
const flood=setInterval(()=>{ for(let k=0;k<10;k++){ const [id,key,v]=values[i++%values.length]!; hub.home.setValue(id,key,v+((i%7)/10)) } },20)
await page.waitForTimeout(1500)
await b.startTracing(page,{categories:['toplevel','toplevel.flow','devtools.timeline','blink','cc','mojom','ipc']})
await page.waitForTimeout(4000)
const anim=await page.evaluate(()=>{const m:Record<string,number>={}; for(const a of document.getAnimations()){const k=((a as any).animationName??(a as any).transitionProperty)+' | '+((a.effect as KeyframeEffect).target as Element)?.outerHTML.slice(0,120); m[k]=(m[k]??0)+1} return JSON.stringify(m,null,1)})
const trace=JSON.parse((await b.stopTracing()).toString()) as {traceEvents:any[]}
clearInterval(flood)
console.log('animations',anim)
/**
 * There can be several renderer processes. This picks a main thread whose process also ran script.
 */
const main=trace.traceEvents.find(e=>e.name==='thread_name'&&e.args.name==='CrRendererMain'&&trace.traceEvents.some(x=>x.pid===e.pid&&x.name==='FunctionCall'))
/**
 * At equal start times, the longer event comes first, so that parents precede their children, as
 * the stack below requires.
 */
const ev=trace.traceEvents.filter(e=>e.ph==='X'&&e.pid===main.pid&&e.tid===main.tid).sort((a,b)=>a.ts-b.ts||b.dur-a.dur)
const tops=new Map<string,{t:number,n:number}>(); for(const e of ev){ if(e.name==='ThreadControllerImpl::RunTask'){ const k=e.args?.src_func??JSON.stringify(e.args).slice(0,100); const x=tops.get(k)??{t:0,n:0}; x.t+=e.dur; x.n++; tops.set(k,x)} }
// Trace durations are in microseconds. Over four seconds, dividing by 4000 gives milliseconds per
// second: 400,000 becomes 100.
for (const [k,x] of [...tops].sort((a,b)=>b[1].t-a[1].t).slice(0,12)) console.log((x.t/4000).toFixed(1),'ms/s',(x.n/4).toFixed(0),'/s',k)
const self=new Map<string,{t:number,n:number}>(); const stack:any[]=[]
// Ended events leave the stack, so its top is the parent. A child's time is subtracted there: a 10
// ms task with a 4 ms child keeps 6 ms.
for(const e of ev){ while(stack.length&&stack.at(-1).ts+stack.at(-1).dur<=e.ts) stack.pop(); const p=stack.at(-1); const add=(n:string,t:number,c=0)=>{const x=self.get(n)??{t:0,n:0};x.t+=t;x.n+=c;self.set(n,x)}; add(e.name,e.dur,1); if(p) add(p.name,-e.dur); stack.push(e)}
const total=[...self.values()].reduce((a,x)=>a+x.t,0)
console.log(path,'busy ms/s',(total/4000).toFixed(0)); for (const [n,x] of [...self].sort((a,b)=>b[1].t-a[1].t).slice(0,24)) console.log((x.t/4000).toFixed(1),(x.n/4).toFixed(0),n)
await b.close(); await hub.stop()
